#include "plugin_system/plugins/nfc/card_emulation.h"

#include <QPushButton>

#include "plugin_system/messages.h"
#include "widgets/controls.h"

namespace nfc {

CardEmulation::CardEmulation(PluginBase &tab, const QuorbletNFC &device) : tab_(tab), device_(device) {
    auto *form = new QFormLayout(this);
    record_.emplace(form, "None");
    auto *start = named(new QPushButton("Start Discovery"));
    form->addRow(start);
    connect(start, &QPushButton::clicked, this, [this] {
        start_discovery([title = tab_.name() + " | Error"](const QString &problem) { show_error(title, problem); });
    });
}

void CardEmulation::start_discovery(const Complain &complain) {
    const std::optional<Bytes> message = record_->message(complain);
    if (!message)
        return;
    repeats_ = true;
    tab_.queue_for(
        this,
        [device = device_, message = *message] {
            device.cardemu_write_ndef(message);
            device.cardemu_start_discovery();
        },
        Ignore{}, OnFailure::ignore, [complain] { complain(CANNOT_START_DISCOVERY); });
}

void CardEmulation::state_changed(int state) {
    switch (state) {
    case QuorbletNFC::CARDEMU_STATE_INITIALIZATION:
    case QuorbletNFC::CARDEMU_STATE_DISCOVER:
    case QuorbletNFC::CARDEMU_STATE_TRANSFER_NDEF:
        setEnabled(false);
        break;
    case QuorbletNFC::CARDEMU_STATE_IDLE:
        setEnabled(!repeats_);
        if (repeats_)
            start_discovery([this](const QString &) { tab_.increase_error_count(); });
        break;
    case QuorbletNFC::CARDEMU_STATE_DISCOVER_READY:
        setEnabled(false);
        tab_.queue([device = device_] { device.cardemu_start_transfer(device.CARDEMU_TRANSFER_WRITE); }, Ignore{},
                   OnFailure::report);
        break;
    case QuorbletNFC::CARDEMU_STATE_TRANSFER_NDEF_READY:
        // Returns the module to the idle state, which restarts the discovery for the next reader.
        setEnabled(false);
        tab_.queue([device = device_] { device.set_mode(device.MODE_CARDEMU); }, Ignore{}, OnFailure::report);
        break;
    default:
        setEnabled(true);
    }
}

} // namespace nfc
