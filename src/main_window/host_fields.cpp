#include "main_window/host_fields.h"

#include <algorithm>

#include <QFormLayout>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QSignalBlocker>

#include "widgets/controls.h"

HostFields::HostFields(std::vector<HostInfo> host_infos, QWidget *parent)
    : QWidget(parent), host_infos_(std::move(host_infos)) {
    label_default_port_->setObjectName("label_default_port");
    combo_host_->setObjectName("combo_host");
    combo_host_->setEditable(true);
    combo_host_->setCompleter(nullptr); // it would complete "10.0.0.1" to another known host
    combo_host_->setInsertPolicy(QComboBox::NoInsert);
    combo_host_->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    combo_host_->setMinimumContentsLength(12);
    combo_host_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    spin_port_->setObjectName("spin_port");
    spin_port_->setAccessibleName("Port"); // its label belongs to a row with two widgets
    spin_port_->setRange(1, 65535);
    edit_secret_->setObjectName("edit_secret");
    edit_secret_->setMaxLength(64);
    edit_secret_->setEchoMode(QLineEdit::Password);
    label_secret_->setBuddy(edit_secret_);
    for (QCheckBox *check : {check_different_port_, check_authentication_, check_secret_show_, check_remember_secret_})
        named(check);

    auto *port = new QHBoxLayout;
    port->addWidget(label_default_port_);
    port->addWidget(spin_port_);
    auto *layout = new QFormLayout(this);
    layout->setContentsMargins({});
    layout->addRow("Host:", combo_host_);
    layout->addRow("Port:", port);
    layout->addRow(check_different_port_);
    layout->addRow(check_authentication_);
    layout->addRow(label_secret_, edit_secret_);
    layout->addRow(check_secret_show_);
    layout->addRow(check_remember_secret_);

    for (const HostInfo &info : host_infos_)
        combo_host_->addItem(info.host);

    connect(combo_host_, qOverload<int>(&QComboBox::currentIndexChanged), this, &HostFields::host_index_changed);
    connect(check_different_port_, &QCheckBox::toggled, this, &HostFields::different_port_state_changed);
    connect(check_authentication_, &QCheckBox::toggled, this, &HostFields::authentication_state_changed);
    connect(check_secret_show_, &QCheckBox::toggled, this,
            [this](bool show) { edit_secret_->setEchoMode(show ? QLineEdit::Normal : QLineEdit::Password); });
    for (QCheckBox *check : {check_different_port_, check_authentication_, check_remember_secret_})
        connect(check, &QCheckBox::toggled, this, &HostFields::update_current_host_info);
    connect(spin_port_, qOverload<int>(&QSpinBox::valueChanged), this, &HostFields::update_current_host_info);
    connect(edit_secret_, &QLineEdit::textEdited, this, &HostFields::update_current_host_info);
    for (QWidget *field : std::initializer_list<QWidget *>{combo_host_, spin_port_, edit_secret_})
        field->installEventFilter(this);

    host_index_changed(0);
}

HostInfo HostFields::choose() {
    if (const int row = find_row(read_fields().host); row >= 0)
        combo_host_->setCurrentIndex(row);
    return read_fields();
}

// Prefers the selected row: several rows may have the same host, but different ports.
int HostFields::find_row(const QString &host) const {
    const int current = combo_host_->currentIndex();
    return current >= 0 && host_infos_[current].host == host ? current : combo_host_->findText(host);
}

HostInfo HostFields::read_fields() const {
    return {.host = combo_host_->currentText().trimmed(),
            .port = spin_port_->value(),
            .use_authentication = check_authentication_->isChecked(),
            .secret = edit_secret_->text(),
            .remember_secret = check_remember_secret_->isChecked()};
}

void HostFields::host_index_changed(int index) {
    if (index >= 0) {
        const QScopedValueRollback changing(host_index_changing_, true);
        const HostInfo &info = host_infos_[index];
        check_different_port_->setChecked(info.port != DEFAULT_PORT);
        spin_port_->setValue(info.port);
        check_authentication_->setChecked(info.use_authentication);
        edit_secret_->setText(info.secret);
        check_remember_secret_->setChecked(info.remember_secret);
    }
    different_port_state_changed(check_different_port_->isChecked());
    authentication_state_changed(check_authentication_->isChecked());
}

void HostFields::update_current_host_info() {
    const int index = combo_host_->currentIndex();
    if (host_index_changing_ || index < 0)
        return;
    // While a new name is being typed, the row of the previous host is still the current one.
    const HostInfo fields = read_fields();
    if (fields.host == host_infos_[index].host)
        host_infos_[index] = fields;
}

void HostFields::different_port_state_changed(bool different) {
    label_default_port_->setVisible(!different);
    spin_port_->setVisible(different);
    if (!different)
        spin_port_->setValue(DEFAULT_PORT);
}

void HostFields::authentication_state_changed(bool use) {
    for (QWidget *widget :
         std::initializer_list<QWidget *>{label_secret_, edit_secret_, check_secret_show_, check_remember_secret_})
        widget->setVisible(use);
}

void HostFields::move_to_front(const HostInfo &connected) {
    const QSignalBlocker blocker(combo_host_);
    if (const int row = find_row(connected.host); row >= 0) {
        combo_host_->removeItem(row);
        host_infos_.erase(host_infos_.begin() + row);
    }
    combo_host_->insertItem(0, connected.host);
    host_infos_.insert(host_infos_.begin(), connected);
    while (combo_host_->count() > HOST_INFO_COUNT)
        combo_host_->removeItem(HOST_INFO_COUNT);
    host_infos_.resize(combo_host_->count());
    combo_host_->setCurrentIndex(0);
    host_index_changed(0);
}

void HostFields::set_editable(bool editable) {
    for (QWidget *widget : std::initializer_list<QWidget *>{combo_host_, label_default_port_, spin_port_,
                                                            check_different_port_, check_authentication_, edit_secret_})
        widget->setEnabled(editable);
}

bool HostFields::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() != QEvent::KeyPress)
        return QWidget::eventFilter(watched, event);
    const int key = static_cast<QKeyEvent *>(event)->key();
    if (key != Qt::Key_Return && key != Qt::Key_Enter)
        return QWidget::eventFilter(watched, event);
    emit return_pressed();
    return true;
}
