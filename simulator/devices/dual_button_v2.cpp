#include "simulator/devices/push_buttons.h"

static const Behaviour dual_button_v2("dual_button_v2", [](SimulatedDevice &device) {
    equip_push_buttons(device, [&] { return device.get("get_state_changed_callback_configuration") == true; });
});
