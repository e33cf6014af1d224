#include "simulator/devices/sensor_fusion.h"

static const Behaviour imu_v3("imu_v3", sensor_fusion::equip);
