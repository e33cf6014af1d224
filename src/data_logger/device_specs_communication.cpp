#include "bindings/quorblet_rs232_v2.h"
#include "data_logger/device_rows.h"

#include <mutex>

namespace {

// Keeps what arrives on the serial line until the next sample, one text for all of it.
class SerialInput : public QuorbletRS232V2 {
public:
    using QuorbletRS232V2::QuorbletRS232V2;

    void listen() const {
        register_callback(CALLBACK_READ, [buffer = buffer_](const std::optional<std::vector<char>> &message) {
            if (!message) // a part of it was lost
                return;
            std::lock_guard lock(buffer->mutex);
            for (char character : *message)
                buffer->text += buffer->ascii ? escape(character) : hex(character);
        });
    }

    void apply(std::span<const int> arguments) const {
        {
            std::lock_guard lock(buffer_->mutex);
            buffer_->ascii = arguments[5];
        }
        set_configuration(arguments[0], arguments[1], arguments[2], arguments[3], arguments[4]);
        enable_read_callback();
    }

    std::string take() const {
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

Values<SerialInput> serial_input() {
    auto values = value("Input", &SerialInput::take);
    values.specs.front().listen = [](const Device &device) { static_cast<const SerialInput &>(device).listen(); };
    return values;
}

} // namespace

// Buses, radio and serial lines.
std::vector<KindSpec> communication_specs() {
    return {
        kind<SerialInput>({serial_input()},
                          {
                              integer("Baudrate", 100, 2'000'000, 115'200, "Bd"),
                              choice("Parity", {{"None", 0}, {"Odd", 1}, {"Even", 2}}, "None"),
                              choice("Stopbits", {{"1", 1}, {"2", 2}}, "1"),
                              choice("Wordlength", {{"5", 5}, {"6", 6}, {"7", 7}, {"8", 8}}, "8"),
                              choice("Flowcontrol", {{"Off", 0}, {"Software", 1}, {"Hardware", 2}}, "Off"),
                              choice("Format", {{"ASCII", true}, {"Hex bytes", false}}, "ASCII"),
                          },
                          [](const SerialInput &device, std::span<const int> arguments) { device.apply(arguments); }),
    };
}
