#include "simulator/devices/pixel_display.h"

namespace {

constexpr size_t WIDTH = 128, HEIGHT = 64, CHUNK = 480;

// The part of the screen that a client reads or writes, from its first to its last column and row.
struct Window {
    size_t left, top, columns, rows;

    explicit Window(const json &request)
        : left(request["x_start"]),
          top(request["y_start"]),
          columns(request["x_end"].get<size_t>() + 1 - left),
          rows(request["y_end"].get<size_t>() + 1 - top) {
        const bool upright = request["x_end"] >= request["x_start"] && request["y_end"] >= request["y_start"];
        if (!upright || left + columns > WIDTH || top + rows > HEIGHT)
            throw Refusal{1};
    }
    size_t size() const { return columns * rows; }
    size_t place(size_t i) const { return (top + i / columns) * WIDTH + left + i % columns; }
};

void draw(json &screen, const json &chunk) {
    const Window window(chunk);
    const size_t offset = chunk["pixels_chunk_offset"];
    const json &pixels = chunk["pixels_chunk_data"];
    for (size_t i = offset; i < std::min(window.size(), offset + pixels.size()); ++i)
        screen[window.place(i)] = pixels[i - offset];
}

// The simulated display has no font: a character is a pile of lines, one for each bit of its code.
void write(json &screen, const json &text) {
    size_t left = 6 * text["position"].get<size_t>();
    const size_t top = 8 * text["line"].get<size_t>();
    for (const char character : text["text"].get<std::string>()) {
        const int code = character == ' ' ? 0 : uint8_t(character);
        for (size_t y = top; y < std::min(top + 8, HEIGHT); ++y) {
            for (size_t x = left; x < std::min(left + 6, WIDTH); ++x)
                screen[y * WIDTH + x] = x < left + 5 && (code >> (y - top) & 1);
        }
        left += 6;
    }
}

} // namespace

void equip_pixel_display(SimulatedDevice &device) {
    const auto change_by = [&device](void (*change)(json & screen, const json &request)) {
        return [&device, change](const json &request) {
            json screen = device.get("read_pixels");
            change(screen, request);
            device.set("read_pixels", screen);
        };
    };
    const auto clear = [&device] { device.set("read_pixels", std::vector<bool>(WIDTH * HEIGHT)); };
    clear();
    device.on("write_pixels_low_level", change_by(draw));
    device.on("write_line", change_by(write));
    device.on("clear_display", clear);
    device.on("reset", clear);

    device.answer("read_pixels_low_level", [&device, next = size_t(0)](const json &request) mutable {
        const Window window(request);
        const json screen = device.get("read_pixels");
        const size_t begin = next < window.size() ? next : 0, end = std::min(begin + CHUNK, window.size());
        json pixels = json::array();
        for (size_t i = begin; i < end; ++i)
            pixels.push_back(screen[window.place(i)]);
        next = end < window.size() ? end : 0;
        return json{window.size(), begin, pixels};
    });
}
