#include "bindings/quorblet_can.h"
#include "bindings/quorblet_can_v2.h"
#include "bindings/quorblet_dmx.h"
#include "bindings/quorblet_nfc.h"
#include "bindings/quorblet_nfc_rfid.h"
#include "bindings/quorblet_remote_switch.h"
#include "bindings/quorblet_remote_switch_v2.h"
#include "bindings/quorblet_rs232_v2.h"
#include "bindings/quorblet_rs485.h"
#include "data_logger/device_rows.h"

#include <mutex>

namespace {

// Collects the serial input between two samples, as one text. Entries with the same device share it: their rows can't
// be told apart, so the file must not have the input twice.
class SerialInput : public QuorbletRS232V2 {
public:
    using QuorbletRS232V2::QuorbletRS232V2;

    void listen() const {
        register_callback(CALLBACK_READ, [buffer = buffer_](const std::optional<std::vector<char>> &message) {
            if (!message) // part of the message was lost
                return;
            std::lock_guard lock(buffer->mutex);
            for (char character : *message)
                buffer->text += buffer->ascii ? escape(character) : hex(character);
        });
    }

    void set_format(bool ascii) const {
        std::lock_guard lock(buffer_->mutex);
        buffer_->ascii = ascii;
    }

    bool get_format() const {
        std::lock_guard lock(buffer_->mutex);
        return buffer_->ascii;
    }

    std::string take() const {
        // Another client may have disabled the callback, such as a viewer when the user left the tab. The device
        // buffers the input until it is enabled again.
        if (!is_read_callback_enabled())
            enable_read_callback();
        std::lock_guard lock(buffer_->mutex);
        return std::exchange(buffer_->text, {});
    }

private:
    static std::string escape(char character) {
        if (character == '\n')
            return "\\n";
        if (character == '\r')
            return "\\r";
        if (character == '\\')
            return "\\\\";
        return std::string(1, character < 32 || character > 126 ? '.' : character);
    }

    static std::string hex(char character) {
        static constexpr char DIGITS[] = "0123456789ABCDEF";
        return {DIGITS[uint8_t(character) >> 4], DIGITS[character & 15], ' '};
    }

    struct Buffer {
        std::mutex mutex;
        std::string text;
        bool ascii = true;
    };
    const std::shared_ptr<Buffer> buffer_ = std::make_shared<Buffer>();
};

KindSpec rs232_v2() {
    Values<SerialInput> input = value("Input", &SerialInput::take);
    input.rows.front().listen = [](const Device &device) { static_cast<const SerialInput &>(device).listen(); };
    using D = SerialInput;
    auto configure = [](const D &device, int baudrate, int parity, int stopbits, int wordlength, int flowcontrol) {
        device.set_configuration(baudrate, parity, stopbits, wordlength, flowcontrol);
    };
    auto get_configuration = [](const D &device) { return device.get_configuration(); };
    auto enable_input = [](const D &device) { device.enable_read_callback(); };
    auto is_input_enabled = [](const D &device) { return device.is_read_callback_enabled(); };
    return kind<D>(
        {input},
        {
            setting(configure, get_configuration, integer("Baudrate", 100, 2'000'000, 115'200, "Bd"),
                    choice("Parity", {{"None", 0}, {"Odd", 1}, {"Even", 2}}, "None"),
                    choice("Stopbits", {{"1", 1}, {"2", 2}}, "1"),
                    choice("Wordlength", {{"5", 5}, {"6", 6}, {"7", 7}, {"8", 8}}, "8"),
                    choice("Flowcontrol", {{"Off", 0}, {"Software", 1}, {"Hardware", 2}}, "Off")),
            setting(&D::set_format, &D::get_format, choice("Format", {{"ASCII", true}, {"Hex bytes", false}}, "ASCII")),
            setting(enable_input, is_input_enabled),
        });
}

// Getter for the last transmission of a remote control, as one text.
template <class Getter> auto remote_status(const char *type_name, int function_id, Getter getter) {
    return [=](const QuorbletRemoteSwitchV2 &device) {
        return record_text(type_name, device, function_id, raw_texts(std::invoke(getter, device)));
    };
}

KindSpec remote_switch_v2() {
    using D = QuorbletRemoteSwitchV2;
    return kind<D>({
        value("Switching State", &D::get_switching_state),
        value("Remote Status A",
              remote_status("RemoteStatusA", D::FUNCTION_GET_REMOTE_STATUS_A, &D::get_remote_status_a)),
        value("Remote Status B",
              remote_status("RemoteStatusB", D::FUNCTION_GET_REMOTE_STATUS_B, &D::get_remote_status_b)),
        value("Remote Status C",
              remote_status("RemoteStatusC", D::FUNCTION_GET_REMOTE_STATUS_C, &D::get_remote_status_c)),
        chip_temperature(),
    });
}

} // namespace

// Buses, radio and serial lines.
std::vector<KindSpec> communication_specs() {
    return {
        kind<QuorbletCAN>(
            {value("Error Log", &QuorbletCAN::get_error_log,
                   {"Write Error Level", "Read Error Level", "Transceiver Disabled", "Write Timeout Count",
                    "Read Register Overflow Count", "Read Buffer Overflow Count"})}),
        kind<QuorbletCANV2>({
            value("Error Log", &QuorbletCANV2::get_error_log,
                  {"Transceiver State", "Transceiver Write Error Level", "Transceiver Read Error Level",
                   "Transceiver Stuffing Error Count", "Transceiver Format Error Count", "Transceiver ACK Error Count",
                   "Transceiver Bit1 Error Count", "Transceiver Bit0 Error Count", "Transceiver CRC Error Count",
                   "Write Buffer Timeout Error Count", "Read Buffer Overflow Error Count",
                   "Read Buffer Overflow Error Occurred", "Read Backlog Overflow Error Count"}),
            chip_temperature(),
        }),
        kind<QuorbletDMX>({
            value("Frame Error Count", &QuorbletDMX::get_frame_error_count,
                  {"Overrun Error Count", "Framing Error Count"}),
            chip_temperature(),
        }),
        kind<QuorbletNFC>({
            value("Mode", &QuorbletNFC::get_mode),
            value("Reader State", &QuorbletNFC::reader_get_state, {"State", "Idle"}),
            value("Cardemu State", &QuorbletNFC::cardemu_get_state, {"State", "Idle"}),
            value("P2P State", &QuorbletNFC::p2p_get_state, {"State", "Idle"}),
            chip_temperature(),
        }),
        kind<QuorbletNFCRFID>({value("State", &QuorbletNFCRFID::get_state, {"State", "Idle"})}),
        kind<QuorbletRemoteSwitch>({value("Switching State", &QuorbletRemoteSwitch::get_switching_state)}),
        remote_switch_v2(),
        rs232_v2(),
        kind<QuorbletRS485>({
            value("Error Count", &QuorbletRS485::get_error_count, {"Overrun Error Count", "Parity Error Count"}),
            value("Modbus Common Error Count", &QuorbletRS485::get_modbus_common_error_count,
                  {"Timeout Error Count", "Checksum Error Count", "Frame Too Big Error Count",
                   "Illegal Function Error Count", "Illegal Data Address Error Count", "Illegal Data Value Error Count",
                   "Slave Device Failure Error Count"}),
            chip_temperature(),
        }),
    };
}
