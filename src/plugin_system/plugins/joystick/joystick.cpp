#include "bindings/quorblet_joystick.h"
#include "plugin_system/plugins/joystick/joystick_panel.h"

namespace joystick {

static void build(MeasuringPanel &panel, const QuorbletJoystick &device) {
    follow_button<QuorbletJoystick>(panel.tab, build_joystick(panel, device, HAND_PERIOD_MS));
}

static const RegisterTab<MeasuringTab<QuorbletJoystick, build>> registered{"joystick"};

} // namespace joystick
