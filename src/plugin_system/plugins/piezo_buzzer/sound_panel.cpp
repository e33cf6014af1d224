#include "plugin_system/plugins/piezo_buzzer/sound_panel.h"

#include <QLineEdit>
#include <QRegularExpressionValidator>

namespace piezo {

SoundPanel::SoundPanel(PluginBase &tab)
    : ControlRows(tab), fields_(new QGridLayout), status_(named(new FixedSizeLabel, "Status")) {
    tab.layout()->setAlignment(this, Qt::AlignHCenter);
    auto *fields = new QWidget;
    fields->setLayout(fields_);
    fields_->setContentsMargins(0, 0, 0, 0);
    add_row(fields);
    unlock();
    // The callback for the end of a sound may have been missed while the connection was lost.
    connect(&tab, &PluginBase::resumed, this, &SoundPanel::unlock);
}

QPushButton *SoundPanel::make_player(const QString &text, std::function<void()> on_click) {
    return players_.emplace_back(button(text, std::move(on_click)));
}

void SoundPanel::add_field(const QString &label, QWidget *control, QPushButton *player) {
    const int row = fields_->rowCount();
    auto *title = new QLabel(label);
    title->setBuddy(named(control, label));
    fields_->addWidget(title, row, 0);
    fields_->addWidget(control, row, 1);
    if (player)
        fields_->addWidget(player, row, 2);
}

void SoundPanel::add_morse_code(std::function<Call(const std::string &code)> prepare) {
    constexpr int MAX_LENGTH = 60;
    auto *code = new QLineEdit("--.- ..- . -. .-.. ---");
    code->setMaxLength(MAX_LENGTH);
    code->setValidator(new QRegularExpressionValidator(QRegularExpression("[\\s.-]*"), code));
    code->setMinimumWidth(code->fontMetrics().horizontalAdvance(QString(MAX_LENGTH, '-')));
    add_field("Morse Code:", code,
              make_player("Send Morse Code", [=, this] { play(prepare(code->text().toStdString())); }));
}

void SoundPanel::play(Call call) {
    lock(); // before the callback that unlocks them can arrive
    show_status("Status: Beeping...");
    tab.queue_for(this, std::move(call), Ignore{}, on_failure, [this] { unlock(); });
}

void SoundPanel::lock() {
    focused_ = window()->focusWidget();
    setFocus(); // otherwise "Calibrate" might get the focus, and the next key press
    for (QPushButton *player : players_)
        forbid(player, this, true);
}

void SoundPanel::unlock() {
    for (QPushButton *player : players_)
        forbid(player, this, false);
    if (focused_ && window()->focusWidget() == this)
        focused_->setFocus();
    show_status("Status: Idle");
}

} // namespace piezo
