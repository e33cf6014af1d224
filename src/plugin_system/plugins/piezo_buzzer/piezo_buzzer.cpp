#include "bindings/quorblet_piezo_buzzer.h"
#include "plugin_system/plugins/piezo_buzzer/sound_panel.h"

#include <QLineEdit>
#include <QRegularExpressionValidator>

namespace piezo_buzzer {

using Dev = QuorbletPiezoBuzzer;

static void build(piezo::SoundPanel &panel, const Dev &device) {
    panel.on_failure = OnFailure::ignore;
    auto *duration = new QLineEdit("1000"); // the device accepts more than a spin box can hold
    duration->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]{1,10}"), duration));
    QPushButton *send = panel.make_player("Send Beep", [=, &panel] {
        panel.play([device, duration_ms = duration->text().toUInt()] { device.beep(duration_ms); });
    });
    panel.add_field("Duration [ms]:", duration, send);
    QObject::connect(duration, &QLineEdit::textChanged, send, [=](const QString &text) {
        bool fits;
        text.toUInt(&fits);
        forbid(send, duration, !fits);
    });

    panel.add_morse_code([device](const std::string &code) { return [=] { device.morse_code(code); }; });
    panel.add_status(device);
}

static const RegisterTab<PanelTab<piezo::SoundPanel, Dev, build>> registered{"piezo_buzzer"};

} // namespace piezo_buzzer
