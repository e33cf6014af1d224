#include "bindings/quorblet_joystick_v2.h"
#include "plugin_system/plugins/joystick/joystick_panel.h"

namespace joystick_v2 {

static void build(MeasuringPanel &panel, const QuorbletJoystickV2 &device) {
    joystick::JoystickFrame *frame = joystick::build_joystick(panel, device, 50);
    panel.tab.poll([device] { return device.is_pressed(); }, [frame](bool pressed) { frame->set_pressed(pressed); },
                   100);
}

static const RegisterTab<MeasuringTab<QuorbletJoystickV2, build>> registered{"joystick_v2"};

} // namespace joystick_v2
