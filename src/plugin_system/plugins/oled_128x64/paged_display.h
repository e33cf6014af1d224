#pragma once

#include "plugin_system/plugins/oled_128x64/pixel_display.h"

namespace oled {

// A display that is written in bands of eight pixel rows, and can't be read.
struct PagedDisplay {
    int width, height, scale; // of the canvas
    int positions, map_position;
};

template <class Dev> void build_paged_display(ControlRows &rows, const Dev &device, const PagedDisplay &display) {
    const int pages = display.height / 8;
    const auto select_all = [device, width = display.width, pages] { device.new_window(0, width - 1, 0, pages - 1); };
    const auto draw = [device, select_all, width = display.width](const std::vector<bool> &pixels) {
        const std::vector<uint8_t> bytes = to_pages(pixels, width);
        select_all();
        std::array<uint8_t, 64> block;
        for (auto next = bytes.begin(); next != bytes.end(); next += block.size()) {
            std::copy_n(next, block.size(), block.begin());
            device.write(block);
        }
    };
    const auto clear = [device, select_all] {
        select_all(); // clear_display() clears only the window
        device.clear_display();
    };

    add_display(rows,
                {.lines = pages,
                 .positions = display.positions,
                 .map_position = display.map_position,
                 .write_line = std::bind_front(&Dev::write_line, device),
                 .clear = clear,
                 .draw = draw},
                new ScribbleWidget(display.width, display.height, display.scale, Qt::white, Qt::black, {}, false));
    add_display_settings(rows, device, 255);
}

} // namespace oled
