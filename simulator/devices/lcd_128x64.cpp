#include "simulator/behaviour.h"
#include "simulator/devices/pixel_display.h"

namespace {

constexpr double SWIPE = 2, PAUSE = 6; // in seconds
constexpr int GESTURE_LEFT_TO_RIGHT = 0, START = 10, END = 118, ROW = 40, PRESSURE = 140;

} // namespace

// Every eight seconds, a finger swipes over the display from left to right.
static const Behaviour lcd_128x64("lcd_128x64", [](SimulatedDevice &device) {
    device.set("get_display_configuration", {14, 100, false, true});
    equip_pixel_display(device);

    const auto since_start = [&device] { return std::fmod(device.seconds(), SWIPE + PAUSE); };
    device.live("get_touch_position", [since_start] {
        const double time = since_start(), touched = std::min(time, SWIPE);
        return json{PRESSURE, int(START + (END - START) * touched / SWIPE), ROW, int(1000 * (time - touched))};
    });
    device.live("get_touch_gesture", [since_start] {
        const double time = since_start(), age = time < SWIPE ? time + PAUSE : time - SWIPE;
        return json{GESTURE_LEFT_TO_RIGHT, int(1000 * SWIPE), PRESSURE, START, ROW, END, ROW, int(1000 * age)};
    });
});
