#include "simulator/devices/motion.h"

namespace {

enum Calibration {
    ACCELEROMETER_GAIN,
    ACCELEROMETER_BIAS,
    MAGNETOMETER_GAIN,
    MAGNETOMETER_BIAS,
    GYROSCOPE_GAIN,
    GYROSCOPE_BIAS
};

// The calibration that exactly corrects the errors of this board's sensors.
const std::vector<int> FACTORY_CALIBRATION[] = {
    {1000, 1000, 1000, 1012, 994, 1021, 0, 0, 0, 0}, {-14, 9, 23, 0, 0, 0, 0, 0, 0, 0},
    {500, 500, 500, 533, 541, 498, 0, 0, 0, 0},      {61, -38, 17, 0, 0, 0, 0, 0, 0, 0},
    {647, 647, 647, 655, 640, 661, 0, 0, 0, 0},      {-21, 13, 6, 2350, -27, 18, 4, 3350, 0, 0},
};

double get_temperature(const SimulatedDevice &device) { // °C, rises after the start
    return get_room_temperature(device) + 14 * (1 - std::exp(-device.seconds() / 60));
}

double get_bias(const std::vector<int> &bias, int axis, double temperature) {
    const double low = bias[3], high = bias[7];
    const double part = low == high ? 0 : (100 * temperature - low) / (high - low);
    return bias[axis] + part * (bias[4 + axis] - bias[axis]);
}

// The board in the hands of a user who follows the calibration steps. Each begins with setting a neutral calibration.
class Board {
public:
    explicit Board(SimulatedDevice &device) : device_(device) {
        for (int type = ACCELEROMETER_GAIN; type <= GYROSCOPE_BIAS; ++type)
            device.set("get_calibration", FACTORY_CALIBRATION[type], type);
    }

    // In units of the device: after calibration, 1000 mg, 50 µT and 45 °/s are reported as 1000, 500 and 647.
    json get_acceleration() const {
        const Motion motion = get_motion();
        Vector down;
        for (int i = 0; i < 3; ++i)
            down[i] = -1000 * (motion.up[i] + motion.linear_acceleration[i] / Motion::GRAVITY);
        return calibrate(down, ACCELEROMETER_GAIN, ACCELEROMETER_BIAS);
    }
    json get_magnetic_field() const {
        Vector field = get_motion().magnetic_field;
        for (double &component : field)
            component *= 10;
        return calibrate(field, MAGNETOMETER_GAIN, MAGNETOMETER_BIAS);
    }
    json get_angular_velocity() const {
        Vector velocity = get_motion().angular_velocity;
        for (double &component : velocity)
            component *= 14.375;
        return calibrate(velocity, GYROSCOPE_GAIN, GYROSCOPE_BIAS);
    }
    Motion get_motion() const { return move_ ? measure_motion(move_, device_.seconds()) : get_motion_in_hand(device_); }

    void set_calibration(int type, const json &values) {
        device_.set("get_calibration", values, type);
        step_ = 0;
        move_ = nullptr;
    }

    // The next functions are called when the callback of their sensor is switched on or off.
    void hold_in_next_direction(bool measuring) {
        if (!measuring || !is_neutral(ACCELEROMETER_GAIN))
            return move_as(nullptr);
        // x, y and z pointing to the ground, each followed by the opposite direction.
        static const Rotation DIRECTIONS[] = {turn_about(1, 90), turn_about(1, -90), turn_about(0, -90),
                                              turn_about(0, 90), turn_about(0, 180), turn_about(0, 0)};
        move_as([direction = DIRECTIONS[step_++ % 6]](double) { return direction; });
    }
    void fling(bool measuring) {
        if (!measuring || !is_neutral(MAGNETOMETER_GAIN))
            return move_as(nullptr);
        // Aligns each axis with the magnetic field, in both directions, within a second.
        move_as([](double seconds) {
            const double angle = 720 * seconds;
            return std::fmod(seconds, 1) < 0.5 ? turn_about(0, angle) : turn_about(0, -67) * turn_about(2, angle);
        });
    }
    void turn_on_machine(bool measuring) {
        if (!measuring)
            return move_as(nullptr);
        if (!is_neutral(GYROSCOPE_GAIN))
            return move_as([](double) { return turn_about(0, 0); });
        move_as([axis = step_++ % 3](double seconds) { return turn_about(axis, 45 * seconds); });
    }

private:
    std::vector<int> get_calibration(int type) const { return device_.get("get_calibration", type); }
    bool is_neutral(int gain) const { return get_calibration(gain) == std::vector<int>(10, 1); }

    void move_as(std::function<Rotation(double)> move) { move_ = std::move(move); }

    json calibrate(const Vector &truth, int gain_type, int bias_type) const {
        const std::vector<int> gain = get_calibration(gain_type), bias = get_calibration(bias_type);
        const auto &true_gain = FACTORY_CALIBRATION[gain_type], &true_bias = FACTORY_CALIBRATION[bias_type];
        const bool drifts = bias_type == GYROSCOPE_BIAS;
        const double temperature = get_temperature(device_);
        json measured;
        for (int i = 0; i < 3; ++i) {
            const double raw = truth[i] * true_gain[3 + i] / true_gain[i] -
                               (drifts ? get_bias(true_bias, i, temperature) : true_bias[i]);
            const double unbiased = raw + (drifts ? get_bias(bias, i, temperature) : bias[i]);
            measured.push_back(gain[3 + i] == 0 ? 0 : unbiased * gain[i] / gain[3 + i]);
        }
        return measured;
    }

    SimulatedDevice &device_;
    std::function<Rotation(double)> move_; // empty unless the user is calibrating
    int step_ = 0;
};

json get_all_data(SimulatedDevice &device) {
    json data;
    for (const char *getter : {"get_acceleration", "get_magnetic_field", "get_angular_velocity"}) {
        for (const json &component : device.get(getter))
            data.push_back(component);
    }
    data.push_back(device.get("get_imu_temperature"));
    return data;
}

const Behaviour imu("imu", [](SimulatedDevice &device) {
    auto board = std::make_shared<Board>(device);
    device.live("get_acceleration", [=] { return board->get_acceleration(); });
    device.live("get_magnetic_field", [=] { return board->get_magnetic_field(); });
    device.live("get_angular_velocity", [=] { return board->get_angular_velocity(); });
    device.live("get_imu_temperature", [&] { return 100 * get_temperature(device); });
    device.live("get_all_data", [&] { return get_all_data(device); });
    device.live("get_orientation", [=] {
        const Motion motion = board->get_motion();
        return json{100 * motion.roll, 100 * motion.pitch, 100 * motion.heading};
    });
    device.live("get_quaternion", [=] {
        const Rotation r = board->get_motion().orientation;
        return json{r.x, r.y, r.z, r.w};
    });
    device.set("are_leds_on", true);
    device.set("get_convergence_speed", 30);
    device.set("is_orientation_calculation_on", true);

    // The calibration is stored on the board and survives a reset.
    device.on("set_calibration", [=](const json &values) { board->set_calibration(values["typ"], values["data"]); });
    device.on("set_acceleration_period", [=](const json &period) { board->hold_in_next_direction(period != 0); });
    device.on("set_magnetic_field_period", [=](const json &period) { board->fling(period != 0); });
    device.on("set_angular_velocity_period", [=](const json &period) { board->turn_on_machine(period != 0); });
});

} // namespace
