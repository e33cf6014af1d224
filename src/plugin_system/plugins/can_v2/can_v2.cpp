#include <QApplication>

#include "plugin_system/messages.h"
#include "plugin_system/parts/bus_leds.h"
#include "plugin_system/plugins/can_v2/queue_form.h"
#include "plugin_system/plugins/can_v2/read_filter_form.h"
#include "widgets/digit_validators.h"

namespace can_v2 {

using namespace can;
using Dev = QuorbletCANV2;

// Disables the button. The returned function enables it again and restores its focus, unless the user has moved it.
static std::function<void()> disable(QPushButton *button) {
    const bool had_focus = button->hasFocus();
    button->setEnabled(false);
    return [button, had_focus, next = QPointer(QApplication::focusWidget())] {
        button->setEnabled(true);
        if (had_focus && QApplication::focusWidget() == next)
            button->setFocus();
    };
}

static void add_frame_form(CANPanel &panel, const Dev &device) {
    SpinBoxHex *identifier = hex_field(STANDARD_MASK);
    const CANPanel::FrameForm form = panel.add_frame_form({{"Identifier [Hex]:", identifier}});
    form.follow_type([=](int type) {
        identifier->setMaximum(is_extended(type) ? EXTENDED_MASK : STANDARD_MASK);
        form.length->setEnabled(!is_data(type)); // a data frame is as long as its data
    });
    QObject::connect(form.write, &QPushButton::clicked, &panel, [=, &panel] {
        const int type = form.type->currentIndex();
        const QByteArray entered =
            is_data(type) ? parse_hex(form.data->text()) : QByteArray(form.length->value(), '\0');
        const std::vector<uint8_t> data(entered.begin(), entered.end());
        const auto enable = disable(form.write);
        panel.tab.queue_for(
            form.write, [=, id = identifier->value()] { return device.write_frame(type, id, data); },
            [=](bool written) {
                enable();
                if (!written)
                    show_error("Write Frame", "Could not write frame due to write buffer/backlog overflow.");
            },
            OnFailure::count, enable);
    });
    // When the connection is lost, pending answers are dropped, so the button may still be disabled.
    QObject::connect(&panel.tab, &PluginBase::started, form.write, [write = form.write] { write->setEnabled(true); });
}

static void add_transceiver(CANPanel &panel, const Dev &device) {
    QSpinBox *baud_rate = number(10'000, 1'000'000, 125'000);
    auto *sample_point = new DecimalSpinBox({50, 90, 1, 0.1, {}}, 10);
    QComboBox *mode = choice({"Normal", "Loopback", "Read Only"});
    const auto reset = [=] {
        set_value(baud_rate, 125'000);
        set_value(sample_point, 625);
        set_value(mode, Dev::TRANSCEIVER_MODE_NORMAL);
    };
    reset();

    QWidget *page = panel.add_page("Transceiver");
    auto *transceiver = new SettingsGroup(
        panel.tab, access(device, &Dev::get_transceiver_configuration, &Dev::set_transceiver_configuration),
        place_in(page), {.when = WriteWhen::saved});
    transceiver->add("Baud Rate [bit/s]:", &Dev::TransceiverConfiguration::baud_rate, baud_rate)
        ->add("Sample Point [%]:", &Dev::TransceiverConfiguration::sample_point, sample_point)
        ->add("Mode:", &Dev::TransceiverConfiguration::transceiver_mode, mode);
    QPushButton *reset_button = button("Reset", reset);
    reset_button->setObjectName("button_reset_transceiver_configuration");
    add_buttons(page, {transceiver->save_button("Save Transceiver Configuration"), reset_button});
}

static QStringList describe_errors(const Dev::ErrorLog &log) {
    static const QStringList STATES = {"Active", "Passive"};
    QString overflown;
    for (const bool occurred : log.read_buffer_overflow_error_occurred)
        overflown += occurred ? '1' : '0';
    QStringList texts = {STATES.value(log.transceiver_state, "Disabled")};
    for (const uint32_t count :
         {uint32_t(log.transceiver_write_error_level), uint32_t(log.transceiver_read_error_level),
          log.transceiver_stuffing_error_count, log.transceiver_format_error_count, log.transceiver_ack_error_count,
          log.transceiver_bit1_error_count, log.transceiver_bit0_error_count, log.transceiver_crc_error_count,
          log.write_buffer_timeout_error_count, log.read_backlog_overflow_error_count})
        texts += QString::number(count);
    return texts << QString("%1 [%2]").arg(log.read_buffer_overflow_error_count).arg(overflown);
}

static const std::vector<Column> COLUMNS = {
    type_column(),
    {"Identifier [Hex]", 170, "Identifier [Hex]", [](const Frame &frame) { return hex(frame.identifier); }},
    data_column(),
    length_column(),
};

class CANV2 final : public DeviceTab<Dev> {
public:
    CANV2(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *panel = new CANPanel(*this, COLUMNS, "can_quorblet_v2_history.log",
                                   {[device = device] { return device.get_frame_read_callback_configuration(); },
                                    [device = device] { device.set_frame_read_callback_configuration(true); },
                                    [device = device] { device.set_frame_read_callback_configuration(false); }});
        on_callback(device.CALLBACK_FRAME_READ, [panel](int type, uint32_t identifier, const auto &data) {
            Frame frame{identifier, uint8_t(type), uint8_t(data->size()), {}};
            std::copy_n(data->begin(), std::min<size_t>(data->size(), MAX_DATA), frame.data.begin());
            panel->add_frame(frame);
        });
        add_bus_leds(*this, device, {"Show Transceiver State", "Show Error"});
        add_frame_form(*panel, device);
        add_transceiver(*panel, device);
        new QueueForm(*panel, device);
        new ReadFilterForm(*panel, device);
        panel->add_error_log(
            {"Transceiver State:", "Write Error Level:", "Read Error Level:", "Stuffing Errors:", "Format Errors:",
             "ACK Errors:", "Bit1 Errors:", "Bit0 Errors:", "CRC Errors:", "Write Buffer Timeouts:",
             "Read Backlog Overflows:", "", "Read Buffer Overflows:"},
            [device = device] { return device.get_error_log(); }, describe_errors);
    }
};

static const RegisterTab<CANV2> registered{"can_v2"};

} // namespace can_v2
