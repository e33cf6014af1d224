#include "simulator/devices/pixel_display.h"

namespace {

constexpr size_t WIDTH = 128, HEIGHT = 64;

class Screen {
public:
    explicit Screen(SimulatedDevice &device) : device_(device) { clear(); }

    void clear() {
        pixels_.assign(WIDTH * HEIGHT, false);
        tell();
    }

    void draw(const json &chunk) {
        const size_t left = chunk["x_start"], right = chunk["x_end"], top = chunk["y_start"];
        const size_t length = chunk["pixels_length"], offset = chunk["pixels_chunk_offset"];
        const json &pixels = chunk["pixels_chunk_data"];
        if (right < left)
            throw Refusal{1};
        const size_t columns = right - left + 1;
        for (size_t i = offset; i < std::min(length, offset + pixels.size()); ++i)
            set(left + i % columns, top + i / columns, pixels[i - offset]);
        tell();
    }

    // The simulated display has no font: a character is a pile of lines, one for each bit of its code.
    void write(const json &text) {
        size_t left = 6 * text["position"].get<size_t>();
        const size_t top = 8 * text["line"].get<size_t>();
        for (char character : text["text"].get<std::string>()) {
            const int code = character == ' ' ? 0 : uint8_t(character);
            for (size_t row = 0; row < 8; ++row) {
                for (size_t column = 0; column < 6; ++column)
                    set(left + column, top + row, column < 5 && (code >> row & 1));
            }
            left += 6;
        }
        tell();
    }

private:
    void set(size_t x, size_t y, bool lit) {
        if (x < WIDTH && y < HEIGHT)
            pixels_[y * WIDTH + x] = lit;
    }
    void tell() { device_.set("read_pixels", pixels_); }

    SimulatedDevice &device_;
    std::vector<bool> pixels_;
};

} // namespace

void equip_pixel_display(SimulatedDevice &device) {
    const auto screen = std::make_shared<Screen>(device);
    device.on("write_pixels_low_level", [screen](const json &chunk) { screen->draw(chunk); });
    device.on("write_line", [screen](const json &text) { screen->write(text); });
    device.on("clear_display", [screen] { screen->clear(); });
    device.on("reset", [screen] { screen->clear(); });
}
