#include "plugin_system/plugins/nfc/p2p.h"

#include <QPlainTextEdit>
#include <QPushButton>
#include <QScrollBar>

#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/value_control.h"

namespace nfc {

constexpr int KEPT_LINES = 10'000; // the tab may receive messages for days

P2P::P2P(PluginBase &tab, const QuorbletNFC &device)
    : tab_(tab),
      device_(device),
      operation_(choice({"Read", "Write"})),
      received_(new QPlainTextEdit),
      start_(named(new QPushButton("Start Discovery"))) {
    received_->setReadOnly(true);
    received_->setUndoRedoEnabled(false);
    received_->setMinimumHeight(300);
    received_->setMaximumBlockCount(KEPT_LINES);

    auto *form = new QFormLayout(this);
    add_row(form, "Operation:", operation_);
    add_row(form, "Received Data:", received_);
    record_.emplace(form, "none");
    form->addRow(start_);
    connect(operation_, qOverload<int>(&QComboBox::currentIndexChanged), this, &P2P::show_operation);
    connect(start_, &QPushButton::clicked, this, &P2P::start_discovery);
    show_operation();
}

void P2P::show_operation() {
    show_row(received_, reads());
    record_->set_shown(!reads());
}

void P2P::start_discovery() {
    const auto complain = [title = tab_.name() + " | Error"](const QString &problem) { show_error(title, problem); };
    std::optional<Bytes> message;
    if (!reads() && !(message = record_->message(complain)))
        return;
    tab_.queue_for(
        this,
        [device = device_, message] {
            if (message)
                device.p2p_write_ndef(*message);
            device.p2p_start_discovery();
        },
        Ignore{}, OnFailure::ignore, [complain] { complain(CANNOT_START_DISCOVERY); });
}

void P2P::read_message() {
    tab_.queue([device = device_] { return device.p2p_read_ndef(); },
               [this](const Bytes &message) {
                   const bool is_first = received_->document()->isEmpty();
                   received_->appendPlainText((is_first ? "" : "\n") + list_bytes(message));
                   received_->verticalScrollBar()->setValue(received_->verticalScrollBar()->maximum());
               },
               OnFailure::report);
}

void P2P::state_changed(int state) {
    const bool exchanging =
        state == QuorbletNFC::P2P_STATE_DISCOVER || state == QuorbletNFC::P2P_STATE_DISCOVER_READY ||
        state == QuorbletNFC::P2P_STATE_TRANSFER_NDEF || state == QuorbletNFC::P2P_STATE_TRANSFER_NDEF_ERROR;
    setEnabled(state != QuorbletNFC::P2P_STATE_INITIALIZATION && (reads() || !exchanging));
    operation_->setEnabled(!exchanging);
    start_->setEnabled(!exchanging);

    if (state == QuorbletNFC::P2P_STATE_DISCOVER_READY) {
        tab_.queue(
            [device = device_, transfer = reads() ? QuorbletNFC::P2P_TRANSFER_READ : QuorbletNFC::P2P_TRANSFER_WRITE] {
                device.p2p_start_transfer(transfer);
            },
            Ignore{}, OnFailure::report);
    } else if (state == QuorbletNFC::P2P_STATE_TRANSFER_NDEF_READY ||
               state == QuorbletNFC::P2P_STATE_TRANSFER_NDEF_ERROR) {
        if (state == QuorbletNFC::P2P_STATE_TRANSFER_NDEF_READY && reads())
            read_message();
        tab_.queue([device = device_] { device.p2p_start_discovery(); }, Ignore{}, OnFailure::report);
    }
}

} // namespace nfc
