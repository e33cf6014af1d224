#include "plugin_system/parts/calibration_dialog.h"

#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/value_control.h"

constexpr int ASK_AGAIN_AFTER_MS = 1000;
constexpr int SPACE_ABOVE_TEXT = 8;

CalibrationDialog::CalibrationDialog(PluginBase &tab, const QString &title, int calibrating_function_id)
    : TabDialog(tab, title), rows_(new QVBoxLayout(this)) {
    tab.api_device()->set_response_expected(calibrating_function_id, true); // to detect a refusal
}

QLabel *CalibrationDialog::add_text(const QString &rich_text) {
    auto *label = new QLabel(rich_text);
    label->setTextFormat(Qt::RichText);
    label->setContentsMargins(0, SPACE_ABOVE_TEXT, 0, 0);
    add(label);
    return label;
}

QLabel *CalibrationDialog::add_value(const QString &label) {
    auto *value = new QLabel("0");
    add_row(label, value);
    return value;
}

void CalibrationDialog::add_input(const QString &label, QWidget *control) {
    add_row(label, control);
    writers_.push_back(control);
}

void CalibrationDialog::add_row(const QString &label, QWidget *widget) {
    // Adjacent rows share a form, so that their columns are aligned.
    QLayoutItem *last = rows_->itemAt(rows_->count() - 1);
    auto *form = last ? qobject_cast<QFormLayout *>(last->layout()) : nullptr;
    if (!form)
        rows_->addLayout(form = new QFormLayout);
    ::add_row(form, label, widget);
}

QPushButton *CalibrationDialog::add_step(const QString &text, std::function<void()> on_click) {
    auto *button = named(new QPushButton(text));
    connect(button, &QPushButton::clicked, this, std::move(on_click));
    add(button);
    writers_.push_back(button);
    return button;
}

void CalibrationDialog::add_close_button() {
    auto *button = named(new QPushButton("Close"));
    connect(button, &QPushButton::clicked, this, &QDialog::close);
    rows_->addStretch();
    add(button);
    // Keeps the focus off the first step: the key that has opened the dialog might press that, too.
    connect(this, &TabDialog::opened, button, [button] { button->setFocus(); });
}

// A window's layout doesn't reserve the height of word-wrapped text. While a window opens, it may for a moment be
// narrower than its minimum width, for which the text would be far too high.
void CalibrationDialog::resizeEvent(QResizeEvent *event) {
    TabDialog::resizeEvent(event);
    if (layout() == rows_ && rows_->hasHeightForWidth()) // otherwise the rows scroll
        setMinimumHeight(rows_->totalHeightForWidth(std::max(width(), rows_->totalMinimumSize().width())));
}

void CalibrationDialog::begin_call() {
    if (++calls_ > 1)
        return;
    focused_ = focusWidget();
    setFocus(); // otherwise "Close" would get the focus, and the next key press
    for (QWidget *writer : writers_)
        forbid(writer, this, true);
}

void CalibrationDialog::end_call() {
    if (--calls_ > 0)
        return;
    for (QWidget *writer : writers_)
        forbid(writer, this, false);
    if (focused_ && focusWidget() == this)
        focused_->setFocus();
}

void CalibrationDialog::tell(const QString &problem) {
    show_error(windowTitle(), problem, this);
}

void CalibrationDialog::end_writing() {
    if (read_)
        read_(); // ends the call, too
    else
        end_call();
}

void CalibrationDialog::ask_again() {
    QTimer::singleShot(ASK_AGAIN_AFTER_MS, this, [this] { isVisible() ? read_() : end_call(); });
}
