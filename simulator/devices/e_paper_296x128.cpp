#include "simulator/behaviour.h"
#include "simulator/devices/pixel_display.h"

namespace {

constexpr size_t WIDTH = 296, HEIGHT = 128;
constexpr int WHITE = 1, RED = 2;

void fill(SimulatedDevice &device, int color) {
    device.set("read_black_white", std::vector<bool>(WIDTH * HEIGHT, color == WHITE));
    device.set("read_color", std::vector<bool>(WIDTH * HEIGHT, color == RED));
}

void write(SimulatedDevice &device, const json &text) {
    static constexpr struct {
        size_t width, height;
    } FONTS[] = {{6, 8}, {6, 16}, {6, 24}, {6, 32}, {12, 16}, {12, 24}, {12, 32}, {18, 24}, {18, 32}, {24, 32}};
    const size_t font = text["font"];
    if (font >= std::size(FONTS))
        throw Refusal{1};

    json white = device.get("read_black_white"), colored = device.get("read_color");
    paint_text(text["text"], FONTS[font].width, FONTS[font].height, [&](size_t x, size_t y, bool set) {
        if (text["orientation"] == 1)
            std::swap(x, y);
        x += text["position_x"].get<size_t>();
        y += text["position_y"].get<size_t>();
        if (!set || x >= WIDTH || y >= HEIGHT)
            return;
        white[y * WIDTH + x] = text["color"] == WHITE;
        colored[y * WIDTH + x] = text["color"] == RED;
    });
    device.set("read_black_white", white);
    device.set("read_color", colored);
}

} // namespace

static const Behaviour e_paper_296x128("e_paper_296x128", [](SimulatedDevice &device) {
    for (const char *plane : {"black_white", "color"})
        equip_pixel_plane(device, {.name = plane, .width = WIDTH, .height = HEIGHT, .chunk = 464});
    device.on("fill_display", [&device](const json &color) { fill(device, color); });
    device.on("draw_text", [&device](const json &text) { write(device, text); });
    device.on("reset", [&device] { fill(device, 0); });
});
