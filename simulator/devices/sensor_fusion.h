#pragma once

#include "simulator/devices/motion.h"

// The second-generation sensor chip. It combines its readings into an orientation, and calibrates itself.

namespace sensor_fusion {

inline json scaled(const Vector &v, double scale) {
    return {scale * v[0], scale * v[1], scale * v[2]};
}

// The sensors need different times to calibrate; the whole system is the last.
inline int get_calibration_status(double seconds) {
    const double seconds_per_level[] = {6, 9, 1, 10}; // magnetometer, accelerometer, gyroscope, system
    int status = 0;
    for (int i = 0; i < 4; ++i)
        status |= int(std::min(seconds / seconds_per_level[i], 3.0)) << (2 * i);
    return status;
}

inline json get_all_data(const SimulatedDevice &device) {
    const Motion motion = get_motion_in_hand(device);
    const Rotation &r = motion.orientation;
    json data = {{"magnetic_field", scaled(motion.magnetic_field, 16)},
                 {"angular_velocity", scaled(motion.angular_velocity, 16)},
                 {"euler_angle", {16 * std::fmod(motion.heading + 360, 360), 16 * motion.roll, 16 * motion.pitch}},
                 {"quaternion", {16383 * r.w, 16383 * r.x, 16383 * r.y, 16383 * r.z}},
                 {"linear_acceleration", scaled(motion.linear_acceleration, 100)},
                 {"gravity_vector", scaled(motion.up, 100 * Motion::GRAVITY)},
                 {"temperature", get_room_temperature(device) + 6},
                 {"calibration_status", get_calibration_status(device.seconds())}};
    json &acceleration = data["acceleration"];
    for (int i = 0; i < 3; ++i)
        acceleration.push_back(100 * (motion.linear_acceleration[i] + Motion::GRAVITY * motion.up[i]));
    return data;
}

inline void equip(SimulatedDevice &device) {
    device.live("get_all_data", [&] { return get_all_data(device); });
    for (const std::string field : {"acceleration", "magnetic_field", "angular_velocity", "linear_acceleration",
                                    "gravity_vector", "quaternion", "temperature"})
        device.live("get_" + field, [&device, field] { return device.get("get_all_data")[field]; });
    device.live("get_orientation", [&] { return device.get("get_all_data")["euler_angle"]; });
    device.live("save_calibration", [&] { return device.get("get_all_data")["calibration_status"] == 0xff; });
    device.set("get_sensor_configuration", {5, 0, 7, 1, 3});
    device.set("get_sensor_fusion_mode", 1);
}

} // namespace sensor_fusion
