#include "bindings/quorblet_nfc.h"

#include <QPushButton>
#include <QVBoxLayout>

#include "plugin_system/device_tab.h"
#include "plugin_system/parts/question.h"
#include "plugin_system/plugins/nfc/card_emulation.h"
#include "plugin_system/plugins/nfc/module_state.h"
#include "plugin_system/plugins/nfc/p2p.h"
#include "plugin_system/plugins/nfc/reader.h"
#include "plugin_system/plugins/nfc/simple_mode.h"
#include "widgets/controls.h"
#include "widgets/scrolled_content.h"
#include "widgets/value_control.h"

namespace nfc {

struct ModuleStatus {
    int mode;
    std::optional<int> state; // not every mode has one
};

static ModuleStatus read_status(const QuorbletNFC &device) {
    const int mode = device.get_mode();
    switch (mode) {
    case QuorbletNFC::MODE_CARDEMU:
        return {mode, device.cardemu_get_state().state};
    case QuorbletNFC::MODE_P2P:
        return {mode, device.p2p_get_state().state};
    case QuorbletNFC::MODE_READER:
        return {mode, device.reader_get_state().state};
    default:
        return {mode, {}};
    }
}

// Returns e.g. "Discover", "Discover ready" or "Discover error". operations has the names of the operations, beginning
// with number 2.
static QString describe(ModuleState state, const QStringList &operations) {
    const int phase = state.phase / 64;
    if (state.operation == 0)
        return QStringList{"Initialization", "Unknown state", "Idle", "Error"}[phase];
    const QString operation = operations.value(state.operation - 2);
    if (operation.isEmpty() || phase == 1)
        return "Unknown state";
    return operation + QStringList{"", "", " ready", " error"}[phase];
}

static QString status_text(const ModuleStatus &status) {
    static const QStringList EXCHANGE = {"Discover", "Transfer NDEF"};
    if (status.mode == QuorbletNFC::MODE_OFF)
        return "NFC turned off";
    if (status.mode == QuorbletNFC::MODE_SIMPLE)
        return "Simple: Scanning";
    if (!status.state)
        return "-";
    switch (status.mode) {
    case QuorbletNFC::MODE_CARDEMU:
        return "Card Emulator: " + describe(*status.state, EXCHANGE);
    case QuorbletNFC::MODE_P2P:
        return "P2P: " + describe(*status.state, EXCHANGE);
    case QuorbletNFC::MODE_READER:
        return "Reader: " + describe(*status.state, {"Request tag ID", "Authenticate MIFARE classic page", "Write page",
                                                     "Request page", "Write NDEF", "Request NDEF"});
    default:
        return "-";
    }
}

// Has one panel per mode. When the tab starts, a module that is off is switched on. Any other module keeps its mode
// until the user selects another.
class NFC final : public DeviceTab<QuorbletNFC> {
public:
    NFC(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

private:
    void start() override;
    void stop() override;

    bool has_simple_mode() const { return firmware_version() >= Version{2, 0, 6}; }
    void take_over(const ModuleStatus &status);
    void set_mode(int mode, OnFailure on_failure = OnFailure::report);
    void show_mode(const ModuleStatus &status);
    void initialize();
    void state_changed(const ModuleStatus &status);

    QLabel *const status_;
    QPushButton *const initialize_;
    QComboBox *const mode_;
    CardEmulation *const card_emulation_;
    P2P *const p2p_;
    Reader *const reader_;
    SimpleMode *const simple_mode_;

    int shown_mode_ = -1;
    Question initial_status_{*this};       // read when the tab starts
    std::unique_ptr<QObject> mode_change_; // context of the latest set_mode(); drops the results of earlier ones
};

NFC::NFC(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
    : DeviceTab(ipcon, std::move(info)),
      status_(new QLabel("-")),
      initialize_(named(new QPushButton("Initialize"))),
      mode_(named(choice({"Off", "Card Emulation", "P2P", "Reader", "Simple"}), "Mode")),
      card_emulation_(named(new CardEmulation(*this, device), "Card Emulation")),
      p2p_(named(new P2P(*this, device), "P2P")),
      reader_(named(new Reader(*this, device), "Reader")),
      simple_mode_(new SimpleMode(*this, device)) {
    status_->setObjectName("label_status");
    auto *mode_label = new QLabel("Mode:");
    mode_label->setBuddy(mode_);
    auto *row = new QHBoxLayout;
    row->addWidget(status_, 1);
    row->addWidget(initialize_);
    row->addWidget(mode_label);
    row->addWidget(mode_);

    auto *column = new QVBoxLayout(add_scrolled_content(this));
    column->setContentsMargins(0, 0, 0, 0);
    column->addLayout(row);
    for (QWidget *panel : std::initializer_list<QWidget *>{card_emulation_, p2p_, reader_, simple_mode_}) {
        panel->hide();
        column->addWidget(panel, panel == simple_mode_ ? 1 : 0);
    }
    column->addStretch();

    fill(mode_, -1);
    connect(mode_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int mode) { set_mode(mode); });
    connect(initialize_, &QPushButton::clicked, this, &NFC::initialize);
    on_callback(device.CALLBACK_CARDEMU_STATE_CHANGED,
                [this](int state, bool) { state_changed({device.MODE_CARDEMU, state}); });
    on_callback(device.CALLBACK_P2P_STATE_CHANGED,
                [this](int state, bool) { state_changed({device.MODE_P2P, state}); });
    on_callback(device.CALLBACK_READER_STATE_CHANGED,
                [this](int state, bool) { state_changed({device.MODE_READER, state}); });
}

void NFC::start() {
    fill(mode_, -1);
    status_->setText("-");
    initial_status_.ask([device = device] { return read_status(device); },
                        [this](const ModuleStatus &status) { take_over(status); });
}

void NFC::stop() {
    initial_status_.drop();
    mode_change_.reset();
    simple_mode_->set_polling(false);
}

void NFC::take_over(const ModuleStatus &status) {
    if (status.mode == device.MODE_OFF) {
        const int mode = has_simple_mode() ? device.MODE_SIMPLE : device.MODE_READER;
        fill(mode_, mode);
        return set_mode(mode, OnFailure::count);
    }
    fill(mode_, status.mode);
    show_mode(status);
    simple_mode_->set_polling(status.mode == device.MODE_SIMPLE);
    // The module may have become idle while the connection was lost, and the tab has missed the callback.
    if (status.mode == device.MODE_READER)
        reader_->setEnabled(*status.state > device.READER_STATE_REQUEST_NDEF);
    else if (status.state == device.P2P_STATE_IDLE)
        state_changed(status);
}

void NFC::set_mode(int mode, OnFailure on_failure) {
    initial_status_.drop();
    mode_change_ = std::make_unique<QObject>();
    simple_mode_->set_polling(false);
    card_emulation_->end_discovery();
    show_mode({mode, {}});
    if (mode == device.MODE_SIMPLE && !has_simple_mode())
        return;
    queue_for(
        mode_change_.get(), [device = device, mode] { device.set_mode(mode); },
        [this, mode] { simple_mode_->set_polling(mode == device.MODE_SIMPLE); }, on_failure);
}

void NFC::show_mode(const ModuleStatus &status) {
    shown_mode_ = status.mode;
    const bool supported = status.mode != device.MODE_SIMPLE || has_simple_mode();
    card_emulation_->setVisible(status.mode == device.MODE_CARDEMU);
    p2p_->setVisible(status.mode == device.MODE_P2P);
    reader_->setVisible(status.mode == device.MODE_READER);
    simple_mode_->setVisible(status.mode == device.MODE_SIMPLE && supported);
    if (status.mode == device.MODE_READER)
        reader_->restart();
    initialize_->setEnabled(status.mode != device.MODE_OFF && supported);
    status_->setText(supported ? status_text(status) : "Simple: FW >= 2.0.6 required");
}

void NFC::initialize() {
    const int mode = mode_->currentIndex();
    if (mode <= device.MODE_OFF)
        return;
    set_mode(mode);
    if (mode == device.MODE_SIMPLE)
        queue([device = device] { device.simple_get_tag_id(255); });
}

void NFC::state_changed(const ModuleStatus &status) {
    if (initial_status_.is_pending()) { // the pending answer is stale
        initial_status_.drop();
        fill(mode_, status.mode);
        show_mode(status);
    }
    if (status.mode != shown_mode_)
        return; // another program uses the module
    initialize_->setEnabled(true);
    status_->setText(status_text(status));
    switch (status.mode) {
    case QuorbletNFC::MODE_CARDEMU:
        return card_emulation_->state_changed(*status.state);
    case QuorbletNFC::MODE_P2P:
        if (status.state == device.P2P_STATE_TRANSFER_NDEF_ERROR)
            status_->setText(status_->text() + ". Try again");
        return p2p_->state_changed(*status.state);
    default:
        if (status.state == device.READER_STATE_INITIALIZATION)
            status_->setText("Reader: Initializing");
        return reader_->state_changed(*status.state);
    }
}

static const RegisterTab<NFC> registered{"nfc"};

} // namespace nfc
