#include "simulator/devices/passer_by.h"

static const Behaviour motion_detector_v2("motion_detector_v2", [](SimulatedDevice &device) {
    device.set("get_sensitivity", 50);
    equip_passer_by(device);
});
