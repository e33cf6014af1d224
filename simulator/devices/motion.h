#pragma once

#include "simulator/devices/surroundings.h"

// Readings of a motion sensor in a hand that turns, tilts and slightly pushes it. They are all derived from the same
// movement, so they are consistent.

using Vector = std::array<double, 3>;

// A quaternion. As an orientation, it maps directions of the device to those in the room: x is east, y north and z up.
struct Rotation {
    double w, x, y, z;
};

inline Rotation operator*(const Rotation &a, const Rotation &b) {
    return {a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z, a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y,
            a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x, a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w};
}

inline Rotation inverse(const Rotation &r) {
    return {r.w, -r.x, -r.y, -r.z};
}

inline Vector turn(const Rotation &r, const Vector &v) {
    const Rotation turned = r * Rotation{0, v[0], v[1], v[2]} * inverse(r);
    return {turned.x, turned.y, turned.z};
}

inline Rotation turn_about(int axis, double degrees) {
    const double half = degrees * M_PI / 360;
    return {std::cos(half), axis == 0 ? std::sin(half) : 0, axis == 1 ? std::sin(half) : 0,
            axis == 2 ? std::sin(half) : 0};
}

inline Rotation turn_in_hand(double seconds) {
    return turn_about(2, 9 * seconds + 25 * std::sin(seconds / 3)) * turn_about(1, 20 * std::sin(seconds / 2.3)) *
           turn_about(0, 25 * std::sin(seconds / 1.7));
}

// Measured along the axes of the device.
struct Motion {
    Rotation orientation;
    double heading, roll, pitch;               // °
    Vector angular_velocity;                   // °/s
    Vector up;                                 // unit vector
    Vector linear_acceleration;                // m/s²
    Vector magnetic_field;                     // µT
    static constexpr double GRAVITY = 9.80665; // m/s²
};

// move returns the orientation at a time in seconds.
template <class F> Motion measure_motion(F move, double seconds) {
    const double step = 0.001;
    const Rotation r = move(seconds), to_device = inverse(r);
    const Rotation turned = to_device * move(seconds + step);
    const double sign = turned.w < 0 ? -1 : 1; // each orientation has two quaternions
    const double scale = sign * 2 / step * 180 / M_PI;
    const double degrees = 180 / M_PI;
    return {.orientation = r,
            .heading = degrees * std::atan2(2 * (r.w * r.z + r.x * r.y), 1 - 2 * (r.y * r.y + r.z * r.z)),
            .roll = degrees * std::atan2(2 * (r.w * r.x + r.y * r.z), 1 - 2 * (r.x * r.x + r.y * r.y)),
            .pitch = degrees * std::asin(std::clamp(2 * (r.w * r.y - r.z * r.x), -1.0, 1.0)),
            .angular_velocity = {scale * turned.x, scale * turned.y, scale * turned.z},
            .up = turn(to_device, {0, 0, 1}),
            .linear_acceleration = {},
            .magnetic_field = turn(to_device, {0, 19.5, -46})};
}

inline Motion get_motion_in_hand(const SimulatedDevice &device) {
    Motion motion = measure_motion(turn_in_hand, device.seconds());
    const Vector push = {0.4 * wave(device, 3s), 0.3 * wave(device, 4s, 0.4), 0.2 * wave(device, 2s, 0.7)};
    motion.linear_acceleration = turn(inverse(motion.orientation), push);
    return motion;
}
