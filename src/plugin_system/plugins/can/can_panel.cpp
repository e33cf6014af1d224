#include "plugin_system/plugins/can/can_panel.h"

#include <QDir>
#include <QGridLayout>
#include <QHeaderView>
#include <QTableView>

#include "core/resources.h"
#include "plugin_system/parts/save_text.h"
#include "widgets/digit_validators.h"
#include "widgets/fixed_size_label.h"
#include "widgets/follow_end.h"

namespace can {

SpinBoxHex *hex_field(int maximum) {
    auto *spin = new SpinBoxHex;
    spin->setRange(0, maximum);
    return spin;
}

void add_buttons(QWidget *form, const QList<QPushButton *> &buttons) {
    auto *row = new QHBoxLayout;
    row->addStretch();
    for (QPushButton *button : buttons)
        row->addWidget(button);
    form_layout(form)->addRow(row);

    // A click disables "Save". "Reset" would get the focus, and the next key press would replace the saved values.
    const auto leave_reset = [form, save = buttons.first()] {
        if (!save->isEnabled())
            form->setFocus();
    };
    if (buttons.size() > 1)
        QObject::connect(buttons.first(), &QPushButton::clicked, form, leave_reset, Qt::QueuedConnection);
}

CANPanel::CANPanel(PluginBase &tab, const std::vector<Column> &columns, const QString &history_file,
                   const CallbackSwitch &frame_read_callback)
    : tab(tab),
      history_(new FrameHistory(columns)),
      save_history_(named(new QPushButton("Save History..."), "Save History")),
      history_path_(QDir::toNativeSeparators(get_home_path() + '/' + history_file)),
      frame_form_(new QWidget),
      pages_(new QTabWidget) {
    history_->setParent(this);
    enable_while_running(tab, frame_read_callback);

    auto *below = new QHBoxLayout;
    form_layout(frame_form_)->setContentsMargins({});
    below->addWidget(frame_form_, 2);
    below->addWidget(pages_, 3);
    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins({});
    rows->addWidget(make_history_view(columns), 1);
    rows->addLayout(make_history_buttons());
    rows->addLayout(below);
    (new QVBoxLayout(&tab))->addWidget(this);
}

QTableView *CANPanel::make_history_view(const std::vector<Column> &columns) {
    auto *view = named(new QTableView, "History");
    view->setModel(history_);
    view->setShowGrid(false);
    view->setWordWrap(false);
    view->setEditTriggers(QTableView::NoEditTriggers);
    view->setSelectionBehavior(QTableView::SelectRows);
    view->setTabKeyNavigation(false);
    view->verticalHeader()->hide();
    view->verticalHeader()->setDefaultSectionSize(view->fontMetrics().height() + 2);
    view->horizontalHeader()->setHighlightSections(false);
    view->horizontalHeader()->setDefaultAlignment(Qt::AlignLeft | Qt::AlignVCenter);
    view->horizontalHeader()->setStretchLastSection(true);
    for (size_t i = 0; i < columns.size(); ++i) {
        const int text_width = view->fontMetrics().horizontalAdvance(columns[i].widest_text) + 12;
        view->setColumnWidth(int(i), std::max(columns[i].width, text_width));
    }
    follow_end(view);
    return view;
}

QLayout *CANPanel::make_history_buttons() {
    auto *oldest_removed = new QLabel("The history is full. The oldest frames were removed.");
    oldest_removed->hide();
    connect(history_, &QAbstractItemModel::rowsRemoved, oldest_removed, &QWidget::show);
    connect(history_, &QAbstractItemModel::modelReset, oldest_removed, &QWidget::hide);
    connect(save_history_, &QPushButton::clicked, this, &CANPanel::save_history);

    auto *row = new QHBoxLayout;
    row->addWidget(oldest_removed);
    row->addStretch();
    row->addWidget(button("Clear History", [this] { history_->clear(); }));
    row->addWidget(save_history_);
    return row;
}

void CANPanel::save_history() {
    save_text(
        this, {"Save History", history_path_}, history_->text_maker(),
        [this](const QString &path) {
            history_path_ = path;
            save_history_->setEnabled(false);
        },
        [this] { save_history_->setEnabled(true); });
}

void CANPanel::FrameForm::follow_type(const std::function<void(int)> &adapt) const {
    connect(type, qOverload<int>(&QComboBox::currentIndexChanged), type, adapt);
    adapt(type->currentIndex());
}

CANPanel::FrameForm CANPanel::add_frame_form(const std::vector<Control> &identifiers) {
    const FrameForm form = {choice(FRAME_TYPES), new QLineEdit, number(0, MAX_LENGTH, 0),
                            new QPushButton("Write Frame")};
    form.data->setValidator(new HexValidator(MAX_DATA, 2, form.data));
    add_row(frame_form_, "Frame Type:", form.type);
    for (const auto &[label, field] : identifiers)
        add_row(frame_form_, label, field);
    add_row(frame_form_, "Data [Hex]:", form.data);
    add_row(frame_form_, "Length:", form.length);
    add_buttons(frame_form_, {named(form.write, "Write Frame")});
    form.follow_type([data = form.data](int type) { data->setEnabled(is_data(type)); });
    return form;
}

QWidget *CANPanel::add_page(const QString &title) {
    auto *page = new QWidget;
    pages_->addTab(page, title);
    return page;
}

QList<QLabel *> CANPanel::make_error_page(const QStringList &labels) {
    auto *page = new QWidget;
    auto *grid = new QGridLayout(page);
    QList<QLabel *> values;
    for (int i = 0; i < labels.size(); ++i) {
        if (labels[i].isEmpty())
            continue;
        const int row = i / 2, column = i % 2 * 2;
        const bool is_last = i == labels.size() - 1; // may be long: gets the rest of its row
        values += named(new FixedSizeLabel, labels[i]);
        grid->addWidget(new QLabel(labels[i]), row, column);
        grid->addWidget(values.back(), row, column + 1, 1, is_last ? -1 : 1);
        grid->setColumnStretch(column + 1, 1);
    }
    grid->setHorizontalSpacing(12);
    grid->setRowStretch(grid->rowCount(), 1);
    pages_->insertTab(0, page, "Error Log");
    pages_->setCurrentIndex(0);
    return values;
}

} // namespace can
