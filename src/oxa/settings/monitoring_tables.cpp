#include "oxa/settings/monitoring_tables.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHBoxLayout>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QStandardItemModel>

#include "widgets/controls.h"
#include "widgets/span_slider.h"

namespace oxa {

namespace {

struct Column {
    const char *title;
    int width;
};
const std::vector<Column> HOST_COLUMNS = {
    {"Used", 40},    {"Host", 200},         {"Port", 250},  {"Authentication", 200},
    {"Secret", 250}, {"Refresh UIDs", 200}, {"Remove", 200}};
const std::vector<Column> RULE_COLUMNS = {
    {"Name", 160},    {"Host", 140},     {"Quorblet", 140}, {"UID", 130},
    {"Warning", 360}, {"Critical", 360}, {"Unit", 40},      {"Email Notifications", 140},
    {"Remove", 100}};
enum RuleColumn { WARNING = 4, CRITICAL = 5 };

void set_up(QTreeView *view, QStandardItemModel *model, const std::vector<Column> &columns) {
    for (int i = 0; i < int(columns.size()); ++i)
        model->setHorizontalHeaderItem(i, new QStandardItem(columns[size_t(i)].title));
    view->setModel(model);
    view->setRootIsDecorated(false);
    view->setEditTriggers(QAbstractItemView::NoEditTriggers);
    view->setSelectionMode(QAbstractItemView::NoSelection);
    view->setFocusPolicy(Qt::NoFocus); // only the widgets in the cells take the focus
    view->setHorizontalScrollMode(QAbstractItemView::ScrollPerPixel);
    view->setMinimumHeight(150);
    for (int i = 0; i < int(columns.size()); ++i)
        view->header()->resizeSection(i, columns[size_t(i)].width);
}

// The view takes ownership of widget, and deletes it later than its row, so that a button can remove its own row. The
// column is widened to fit the widget.
void set_cell(QTreeView *view, int row, int column, QWidget *widget) {
    if (widget->focusPolicy() != Qt::NoFocus)
        widget->setAccessibleName(view->model()->headerData(column, Qt::Horizontal).toString());
    view->setIndexWidget(view->model()->index(row, column), widget);
    QHeaderView *header = view->header();
    header->resizeSection(
        column, std::max({header->sectionSize(column), header->sectionSizeHint(column), widget->sizeHint().width()}));
}

void set_cells(QTreeView *view, int row, const std::vector<QWidget *> &widgets) {
    for (int column = 0; column < int(widgets.size()); ++column) {
        if (widgets[size_t(column)])
            set_cell(view, row, column, widgets[size_t(column)]);
    }
}

QSpinBox *make_port(int port) {
    auto *spin = new QSpinBox;
    spin->setRange(1, 65535);
    spin->setValue(port);
    return spin;
}

// Lets the user type a value. The text is selected, so that typing replaces it.
void let_type(QComboBox *combo) {
    combo->setEditable(true);
    combo->setInsertPolicy(QComboBox::InsertBeforeCurrent);
    combo->setCompleter(nullptr); // a completer would extend a short UID to a longer one in the list
    combo->lineEdit()->selectAll();
}

// Returns the initial limits for a kind with a range. If its minimum is 0, they are the middle half of the range.
MonitoredLimits get_first_limits(const MonitoredKind &kind) {
    const int half = (kind.maximum - kind.minimum) / 2;
    return {kind.minimum + std::abs(half - kind.minimum) / 2, half + std::abs(half - kind.maximum) / 2};
}

} // namespace

MonitoredHostTable::MonitoredHostTable() : model_(new QStandardItemModel(0, NAME_COLUMN + 1, this)) {
    set_up(this, model_, HOST_COLUMNS);
    setColumnHidden(NAME_COLUMN, true);
}

void MonitoredHostTable::clear() {
    model_->removeRows(0, model_->rowCount());
    rows_.clear();
    uids_.clear();
}

void MonitoredHostTable::add(const MonitoredHost &host, bool is_default) {
    const bool authentication = !host.secret.isEmpty();
    const Row row{
        new QStandardItem(host.name), new QCheckBox, new QLineEdit(host.name), make_port(host.port), new QComboBox,
        new QLineEdit(host.secret),   is_default};
    row.used->setEnabled(false);
    row.name->setEnabled(!is_default);
    row.authentication->addItems({"On", "Off"});
    row.authentication->setCurrentIndex(authentication ? 0 : 1);
    row.secret->setEchoMode(QLineEdit::Password);
    row.secret->setEnabled(authentication);
    auto *refresh = new QPushButton("Refresh UIDs"), *remove = new QPushButton("Remove");
    remove->setEnabled(!is_default);
    ignore_double_clicks(remove);

    connect(row.name, &QLineEdit::textEdited, this, [this, item = row.name_item](const QString &name) {
        item->setText(name);
        emit renamed(item->row());
        emit changed();
    });
    connect(row.port, qOverload<int>(&QSpinBox::valueChanged), this, &MonitoredHostTable::changed);
    connect(row.authentication, qOverload<int>(&QComboBox::currentIndexChanged), this, [this, row](int index) {
        row.secret->setEnabled(index == 0);
        emit changed();
    });
    connect(row.secret, &QLineEdit::textEdited, this, &MonitoredHostTable::changed);
    connect(refresh, &QPushButton::clicked, this, [this, item = row.name_item] { emit refresh_clicked(item->row()); });
    connect(remove, &QPushButton::clicked, this, [this, item = row.name_item] { emit remove_clicked(item->row()); });

    QList<QStandardItem *> items;
    for (int i = 0; i < NAME_COLUMN; ++i)
        items += new QStandardItem;
    model_->appendRow(items << row.name_item);
    rows_.push_back(row);
    set_cells(this, count() - 1, {row.used, row.name, row.port, row.authentication, row.secret, refresh, remove});
}

void MonitoredHostTable::remove(int row) {
    uids_.erase(rows_[size_t(row)].name->text());
    rows_.erase(rows_.begin() + row);
    model_->removeRow(row);
}

int MonitoredHostTable::find(const QString &name) const {
    for (int row = 0; row < count(); ++row) {
        if (rows_[size_t(row)].name->text() == name)
            return row;
    }
    return -1;
}

MonitoredHost MonitoredHostTable::host(int row) const {
    const Row &shown = rows_[size_t(row)];
    return {shown.name->text(), shown.port->value(), has_authentication(row) ? shown.secret->text() : ""};
}

bool MonitoredHostTable::has_authentication(int row) const {
    return rows_[size_t(row)].authentication->currentIndex() == 0;
}

bool MonitoredHostTable::is_used(int row) const {
    return rows_[size_t(row)].used->isChecked();
}

void MonitoredHostTable::set_used(int row, bool used) {
    rows_[size_t(row)].used->setChecked(used);
}

void MonitoredHostTable::set_uids(const QString &name, const UidLists &uids) {
    uids_[name] = uids;
}

QStringList *MonitoredHostTable::find_uids(const QString &name, const QString &list) {
    const auto lists = uids_.find(name);
    return lists == uids_.end() ? nullptr : &lists->second[list];
}

MonitoringRuleTable::MonitoringRuleTable(MonitoredHostTable *hosts)
    : hosts_(hosts), model_(new QStandardItemModel(0, int(RULE_COLUMNS.size()), this)) {
    set_up(this, model_, RULE_COLUMNS);
    connect(hosts, &MonitoredHostTable::renamed, this, &MonitoringRuleTable::update_uids);
}

void MonitoringRuleTable::clear() {
    model_->removeRows(0, model_->rowCount());
    rows_.clear();
}

void MonitoringRuleTable::add(const MonitoringRule &rule) {
    rows_.push_back(std::make_unique<Row>());
    Row &row = *rows_.back();
    row.item = new QStandardItem;
    row.name = new QLineEdit(rule.name);
    row.name->setCursorPosition(0);
    row.host = new QComboBox;
    row.host->setModel(hosts_->model());
    row.host->setModelColumn(MonitoredHostTable::NAME_COLUMN);
    row.host->setCurrentIndex(hosts_->find(rule.host.name));
    row.kind = new QComboBox;
    for (const MonitoredKind &kind : get_monitored_kinds())
        row.kind->addItem(kind.name);
    row.kind->setCurrentText(rule.kind->name);
    row.kind->setItemData(row.kind->currentIndex(), rule.uid); // restored when the user returns to this kind
    row.uid = new QComboBox;
    row.unit = new QLabel;
    row.mail = new QComboBox;
    row.mail->addItems({"No Notifications", "Critical", "Critical/Warning"}); // in the order of MailAbout
    row.mail->setCurrentIndex(int(rule.mail_about));
    row.mail->setEnabled(mail_enabled_);
    auto *remove_button = new QPushButton("Remove");
    ignore_double_clicks(remove_button);

    model_->appendRow(row.item);
    set_cells(this, row.item->row(),
              {row.name, row.host, row.kind, row.uid, nullptr, nullptr, row.unit, row.mail, remove_button});
    show_limits(row, rule.warning, rule.critical);
    choose_uid(row, rule.uid);
    update_used();

    const auto activated = qOverload<int>(&QComboBox::activated);
    connect(row.name, &QLineEdit::textEdited, this, &MonitoringRuleTable::changed);
    connect(row.mail, activated, this, &MonitoringRuleTable::changed);
    connect(row.host, activated, this, [this, &row] {
        choose_uid(row, row.kind->currentData().toString());
        set_changed();
    });
    connect(row.kind, activated, this, [this, &row] {
        const MonitoredLimits limits = get_first_limits(get_monitored_kinds()[size_t(row.kind->currentIndex())]);
        show_limits(row, limits, limits);
        choose_uid(row, row.kind->currentData().toString());
        set_changed();
    });
    connect(row.uid, &QComboBox::editTextChanged, this, &MonitoringRuleTable::changed);
    // Queued, because setEditable(false) removes the line edit that may have caused the signal.
    connect(
        row.uid, activated, row.uid,
        [this, uid = row.uid] {
            if (uid->currentIndex() == uid->count() - 1)
                let_type(uid);
            else
                uid->setEditable(false);
            set_changed();
        },
        Qt::QueuedConnection);
    connect(remove_button, &QPushButton::clicked, this, [this, item = row.item] {
        remove(item->row());
        set_changed();
    });
}

void MonitoringRuleTable::remove(int row) {
    model_->removeRow(row);
    rows_.erase(rows_.begin() + row);
}

void MonitoringRuleTable::remove_those_of(const std::function<bool(int host)> &is_concerned) {
    for (int row = count() - 1; row >= 0; --row) {
        if (is_concerned(rows_[size_t(row)]->host->currentIndex()))
            remove(row);
    }
    update_used();
}

std::vector<MonitoringRule> MonitoringRuleTable::rules() const {
    std::vector<MonitoringRule> rules;
    for (const auto &row : rows_) {
        rules.push_back({row->name->text().trimmed(), hosts_->host(row->host->currentIndex()),
                         &get_monitored_kinds()[size_t(row->kind->currentIndex())], row->uid->currentText(),
                         row->warning.get(), row->critical.get(), MailAbout(row->mail->currentIndex())});
    }
    return rules;
}

void MonitoringRuleTable::enable_mail(bool enabled) {
    mail_enabled_ = enabled;
    for (const auto &row : rows_)
        row->mail->setEnabled(enabled);
}

void MonitoringRuleTable::update_uids(int host) {
    for (const auto &row : rows_) {
        if (row->host->currentIndex() != host)
            continue;
        const QString chosen = row->uid->currentText();
        choose_uid(*row, chosen == ENTER_UID ? row->kind->currentData().toString() : chosen);
    }
}

MonitoringRuleTable::LimitsEdit MonitoringRuleTable::make_limits(const MonitoredKind &kind,
                                                                 const MonitoredLimits &limits, const QColor &outside) {
    if (!kind.has_channels()) {
        auto *range = new widgetSpinBoxSpanSlider;
        range->set_range(kind.minimum, kind.maximum);
        range->span_slider->setColorOutsideRange(outside);
        range->span_slider->setSpan(limits.low, limits.high);
        connect(range->span_slider, &QxtSpanSlider::spanChanged, this, &MonitoringRuleTable::changed);
        return {range,
                [slider = range->span_slider] { return MonitoredLimits{slider->lowerValue(), slider->upperValue()}; }};
    }

    // Two bits for each channel: 0 for low, 1 for high, 3 to ignore it.
    auto *widget = new QWidget;
    auto *layout = new QHBoxLayout(widget);
    layout->setContentsMargins(0, 0, 0, 0);
    std::vector<QComboBox *> channels;
    for (int i = 0; i < 4; ++i) {
        auto *channel = new QComboBox;
        const int state = limits.low >> 2 * i & 3;
        for (const char *text : {"LO", "HI", "IGN"})
            channel->addItem(QString("CH %1: %2").arg(i).arg(text));
        channel->setCurrentIndex(std::min(state, 2));
        connect(channel, qOverload<int>(&QComboBox::activated), this, &MonitoringRuleTable::changed);
        layout->addWidget(channel);
        channels.push_back(channel);
    }
    return {widget, [channels] {
                int mask = 0;
                for (int i = 0; i < 4; ++i) {
                    const int index = channels[size_t(i)]->currentIndex();
                    mask |= (index == 2 ? 3 : index) << 2 * i;
                }
                return MonitoredLimits{mask, mask};
            }};
}

void MonitoringRuleTable::show_limits(Row &row, const MonitoredLimits &warning, const MonitoredLimits &critical) {
    const MonitoredKind &kind = get_monitored_kinds()[size_t(row.kind->currentIndex())];
    row.warning = make_limits(kind, warning, {255, 255, 0});
    row.critical = make_limits(kind, critical, {255, 0, 0});
    row.unit->setText(kind.unit);
    set_cell(this, row.item->row(), WARNING, row.warning.widget);
    set_cell(this, row.item->row(), CRITICAL, row.critical.widget);
}

// Selects wanted. If the host was enumerated without it, e.g. because the device is switched off, adds it to the list.
void MonitoringRuleTable::choose_uid(const Row &row, const QString &wanted) {
    row.uid->setEditable(false);
    row.uid->clear();
    const MonitoredKind &kind = get_monitored_kinds()[size_t(row.kind->currentIndex())];
    if (QStringList *uids = hosts_->find_uids(row.host->currentText(), kind.uids)) {
        if (!wanted.isEmpty() && !uids->contains(wanted))
            uids->prepend(wanted);
        row.uid->addItems(*uids);
    }
    row.uid->addItem(ENTER_UID);
    row.uid->setCurrentIndex(std::max(0, row.uid->findText(wanted)));
    if (row.uid->count() == 1)
        let_type(row.uid);
}

void MonitoringRuleTable::update_used() {
    for (int host = 0; host < hosts_->count(); ++host)
        hosts_->set_used(
            host, std::ranges::any_of(rows_, [host](const auto &row) { return row->host->currentIndex() == host; }));
}

void MonitoringRuleTable::set_changed() {
    update_used();
    emit changed();
}

} // namespace oxa
