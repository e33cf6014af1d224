#pragma once

#include <QPointer>

#include "plugin_system/parts/control_rows.h"
#include "widgets/fixed_size_label.h"

namespace piezo {

// Controls that play sounds, one at a time: their buttons are locked until the device has finished.
class SoundPanel : public ControlRows {
public:
    using Call = std::function<void()>; // may block

    explicit SoundPanel(PluginBase &tab);

    OnFailure on_failure = OnFailure::count; // for calls that play a sound

    // The caller places the button, or passes it to add_field().
    QPushButton *make_player(const QString &text, std::function<void()> on_click);
    void add_field(const QString &label, QWidget *control, QPushButton *player = nullptr);
    void add_morse_code(std::function<Call(const std::string &code)> prepare);
    // Has to be called last: adds the status, and unlocks the buttons when a sound has ended.
    template <class Dev> void add_status(const Dev &device);

    void play(Call call);
    void lock();
    void show_status(const QString &text) { status_->setText(text); }

private:
    void unlock();

    QGridLayout *const fields_;
    std::vector<QPushButton *> players_;
    QPointer<QWidget> focused_; // before the sound
    FixedSizeLabel *const status_;
};

template <class Dev> void SoundPanel::add_status(const Dev &device) {
    add_row(status_);
    tab.on_callback(device.CALLBACK_BEEP_FINISHED, [this] { unlock(); });
    tab.on_callback(device.CALLBACK_MORSE_CODE_FINISHED, [this] { unlock(); });
}

} // namespace piezo
