#pragma once

#include "plugin_system/parts/operator_input.h"
#include "plugin_system/plugins/joystick/joystick_frame.h"

namespace joystick {

// Returns the frame, so that the caller can show the state of the joystick's button.
template <class Dev> JoystickFrame *build_joystick(MeasuringPanel &panel, const Dev &device, int period_ms) {
    auto *frame = new JoystickFrame;
    auto *plot = panel.add_plot("Position", {{"X", Qt::darkGreen, 1, plain_text()}, {"Y", Qt::blue, 1, plain_text()}},
                                HAND_PLOT);
    panel.tab.poll([device] { return device.get_position(); },
                   [frame, plot](const auto &position) {
                       plot->set_value(0, position.x);
                       plot->set_value(1, position.y);
                       frame->set_position(position.x, position.y);
                   },
                   period_ms);
    add_picture(panel, frame,
                button("Calibrate Zero", panel.tab.queued([device] { device.calibrate(); }, OnFailure::ignore)));
    return frame;
}

} // namespace joystick
