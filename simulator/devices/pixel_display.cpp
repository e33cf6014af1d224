#include "simulator/devices/pixel_display.h"

namespace {

// The part of a plane that a client reads or writes, given by its first and last column and row.
struct Window {
    size_t left, top, columns, rows, width;

    Window(const PixelPlane &plane, const json &request)
        : left(request["x_start"]),
          top(request["y_start"]),
          columns(request["x_end"].get<size_t>() + 1 - left),
          rows(request["y_end"].get<size_t>() + 1 - top),
          width(plane.width) {
        const bool upright = request["x_end"] >= request["x_start"] && request["y_end"] >= request["y_start"];
        if (!upright || left + columns > plane.width || top + rows > plane.height)
            throw Refusal{1};
    }
    size_t size() const { return columns * rows; }
    size_t place(size_t i) const { return (top + i / columns) * width + left + i % columns; }
};

} // namespace

void equip_pixel_plane(SimulatedDevice &device, const PixelPlane &plane) {
    const std::string reader = "read_" + plane.name, writer = "write_" + plane.name;
    device.set(reader, std::vector<bool>(plane.width * plane.height));

    device.on(writer + "_low_level", [&device, plane, reader](const json &chunk) {
        const Window window(plane, chunk);
        json all = device.get(reader);
        const size_t offset = chunk["pixels_chunk_offset"];
        const json &pixels = chunk["pixels_chunk_data"];
        for (size_t i = offset; i < std::min(window.size(), offset + pixels.size()); ++i)
            all[window.place(i)] = pixels[i - offset];
        device.set(reader, all);
    });

    device.answer(reader + "_low_level", [&device, plane, reader, next = size_t(0)](const json &request) mutable {
        const Window window(plane, request);
        const json all = device.get(reader);
        const size_t begin = next < window.size() ? next : 0, end = std::min(begin + plane.chunk, window.size());
        json pixels = json::array();
        for (size_t i = begin; i < end; ++i)
            pixels.push_back(all[window.place(i)]);
        next = end < window.size() ? end : 0;
        return json{window.size(), begin, pixels};
    });
}

void paint_text(const std::string &text, size_t character_width, size_t character_height,
                const std::function<void(size_t x, size_t y, bool set)> &paint) {
    size_t left = 0;
    for (const char character : text) {
        const int code = character == ' ' ? 0 : uint8_t(character);
        for (size_t y = 0; y < character_height; ++y) {
            for (size_t x = 0; x < character_width; ++x)
                paint(left + x, y, x + 1 < character_width && (code >> (8 * y / character_height) & 1));
        }
        left += character_width;
    }
}

void equip_pixel_display(SimulatedDevice &device) {
    constexpr size_t WIDTH = 128, HEIGHT = 64;
    equip_pixel_plane(device, {.name = "pixels", .width = WIDTH, .height = HEIGHT, .chunk = 480});
    device.on("write_line", [&device](const json &line) {
        json screen = device.get("read_pixels");
        const size_t left = 6 * line["position"].get<size_t>(), top = 8 * line["line"].get<size_t>();
        paint_text(line["text"], 6, 8, [&](size_t x, size_t y, bool set) {
            if (left + x < WIDTH && top + y < HEIGHT)
                screen[(top + y) * WIDTH + left + x] = set;
        });
        device.set("read_pixels", screen);
    });
    for (const char *function : {"clear_display", "reset"})
        device.on(function, [&device] { device.set("read_pixels", std::vector<bool>(WIDTH * HEIGHT)); });
}
