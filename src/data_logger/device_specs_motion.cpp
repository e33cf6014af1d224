#include "bindings/quorb_imu.h"
#include "bindings/quorb_imu_v2.h"
#include "bindings/quorblet_accelerometer.h"
#include "bindings/quorblet_accelerometer_v2.h"
#include "bindings/quorblet_compass.h"
#include "bindings/quorblet_distance_ir.h"
#include "bindings/quorblet_distance_ir_v2.h"
#include "bindings/quorblet_distance_us.h"
#include "bindings/quorblet_distance_us_v2.h"
#include "bindings/quorblet_gps.h"
#include "bindings/quorblet_gps_v2.h"
#include "bindings/quorblet_hall_effect.h"
#include "bindings/quorblet_hall_effect_v2.h"
#include "bindings/quorblet_imu_v3.h"
#include "bindings/quorblet_laser_range_finder.h"
#include "bindings/quorblet_laser_range_finder_v2.h"
#include "bindings/quorblet_line.h"
#include "bindings/quorblet_load_cell.h"
#include "bindings/quorblet_load_cell_v2.h"
#include "bindings/quorblet_motion_detector.h"
#include "bindings/quorblet_motion_detector_v2.h"
#include "bindings/quorblet_tilt.h"
#include "data_logger/device_rows.h"

static KindSpec accelerometer() {
    using D = QuorbletAccelerometer;
    return kind<D>(
        {
            value("Acceleration", &D::get_acceleration, {"X", "Y", "Z"}, "g/1000"),
            value("Temperature", &D::get_temperature, "°C"),
        },
        {setting(&D::set_configuration, &D::get_configuration,
                 choice("Data Rate",
                        {{"Off", D::DATA_RATE_OFF},
                         {"3Hz", D::DATA_RATE_3HZ},
                         {"6Hz", D::DATA_RATE_6HZ},
                         {"12Hz", D::DATA_RATE_12HZ},
                         {"25Hz", D::DATA_RATE_25HZ},
                         {"50Hz", D::DATA_RATE_50HZ},
                         {"100Hz", D::DATA_RATE_100HZ},
                         {"400Hz", D::DATA_RATE_400HZ},
                         {"800Hz", D::DATA_RATE_800HZ},
                         {"1600Hz", D::DATA_RATE_1600HZ}},
                        "100Hz"),
                 choice("Full Scale",
                        {{"2g", D::FULL_SCALE_2G},
                         {"4g", D::FULL_SCALE_4G},
                         {"6g", D::FULL_SCALE_6G},
                         {"8g", D::FULL_SCALE_8G},
                         {"16g", D::FULL_SCALE_16G}},
                        "4g"),
                 choice("Filter Bandwidth",
                        {{"800Hz", D::FILTER_BANDWIDTH_800HZ},
                         {"400Hz", D::FILTER_BANDWIDTH_400HZ},
                         {"200Hz", D::FILTER_BANDWIDTH_200HZ},
                         {"50Hz", D::FILTER_BANDWIDTH_50HZ}},
                        "200Hz"))});
}

static KindSpec accelerometer_v2() {
    using D = QuorbletAccelerometerV2;
    return kind<D>(
        {
            value("Acceleration", &D::get_acceleration, {"X", "Y", "Z"}, "g/10000"),
            chip_temperature(),
        },
        {setting(&D::set_configuration, &D::get_configuration,
                 choice("Data Rate",
                        {{"0.781Hz", D::DATA_RATE_0_781HZ},
                         {"1.563Hz", D::DATA_RATE_1_563HZ},
                         {"3.125Hz", D::DATA_RATE_3_125HZ},
                         {"6.2512Hz", D::DATA_RATE_6_2512HZ},
                         {"12.5Hz", D::DATA_RATE_12_5HZ},
                         {"25Hz", D::DATA_RATE_25HZ},
                         {"50Hz", D::DATA_RATE_50HZ},
                         {"100Hz", D::DATA_RATE_100HZ},
                         {"200Hz", D::DATA_RATE_200HZ},
                         {"400Hz", D::DATA_RATE_400HZ},
                         {"800Hz", D::DATA_RATE_800HZ},
                         {"1600Hz", D::DATA_RATE_1600HZ},
                         {"3200Hz", D::DATA_RATE_3200HZ},
                         {"6400Hz", D::DATA_RATE_6400HZ},
                         {"12800Hz", D::DATA_RATE_12800HZ},
                         {"25600Hz", D::DATA_RATE_25600HZ}},
                        "100Hz"),
                 choice("Full Scale", {{"2g", D::FULL_SCALE_2G}, {"4g", D::FULL_SCALE_4G}, {"8g", D::FULL_SCALE_8G}},
                        "2g"))});
}

static KindSpec compass() {
    using D = QuorbletCompass;
    return kind<D>(
        {
            value("Heading", &D::get_heading, "°/10"),
            value("Magnetic Flux Density", &D::get_magnetic_flux_density, {"X", "Y", "Z"}, "mG/10"),
        },
        {setting(&D::set_configuration, &D::get_configuration,
                 choice("Data Rate",
                        {{"100 Hz", D::DATA_RATE_100HZ},
                         {"200 Hz", D::DATA_RATE_200HZ},
                         {"400 Hz", D::DATA_RATE_400HZ},
                         {"600 Hz", D::DATA_RATE_600HZ}},
                        "100 Hz"),
                 boolean("Background Calibration", true))});
}

static KindSpec distance_ir_v2() {
    using D = QuorbletDistanceIRV2;
    return kind<D>(
        {
            value("Distance", &D::get_distance, "mm"),
            value("Analog Value", &D::get_analog_value),
            chip_temperature(),
        },
        {setting(&D::set_moving_average_configuration, &D::get_moving_average_configuration,
                 integer("Moving Average Length", 0, 1000, 25))});
}

static KindSpec distance_us_v2() {
    using D = QuorbletDistanceUSV2;
    return kind<D>(
        {value("Distance", &D::get_distance, "mm")},
        {setting(&D::set_update_rate, &D::get_update_rate,
                 choice("Update Rate", {{"2 Hz", D::UPDATE_RATE_2_HZ}, {"10 Hz", D::UPDATE_RATE_10_HZ}}, "2 Hz"))});
}

static int get_fix(const QuorbletGPS &device) {
    return device.get_status().fix;
}

static int get_fix(const QuorbletGPSV2 &device) {
    return device.get_satellite_system_status(QuorbletGPSV2::SATELLITE_SYSTEM_GPS).fix;
}

// Throws if there is no fix, because the receiver would still return its last position.
template <class D, class Result> static auto with_fix(Result (D::*getter)() const) {
    return [getter](const D &device) {
        if (get_fix(device) == D::FIX_NO_FIX)
            throw std::runtime_error("No fix");
        return (device.*getter)();
    };
}

template <class D> static KindSpec gps(std::vector<Subvalue> coordinates, std::vector<Subvalue> status) {
    auto get_altitude = [](const D &device) {
        if (get_fix(device) != D::FIX_3D_FIX)
            throw std::runtime_error("No 3D fix");
        return device.get_altitude();
    };
    return kind<D>({
        value("Coordinates", with_fix(&D::get_coordinates), coordinates),
        value("Altitude", get_altitude, {"Altitude", "Geoidal Separation"}, "cm"),
        value("Motion", with_fix(&D::get_motion), {{"Course", "deg/100"}, {"Speed", "10m/h"}}),
        value("Date Time", &D::get_date_time, {{"Date", "ddmmyy"}, {"Time", "hhmmss|sss"}}),
        value("Status", &D::get_status, status),
        chip_temperature(),
    });
}

static KindSpec hall_effect() {
    using D = QuorbletHallEffect;
    return kind<D>(
        {
            value("Value", &D::get_value),
            value("Edge Count", [](const D &device) { return device.get_edge_count(false); }),
        },
        {setting(&D::set_edge_count_config, &D::get_edge_count_config, edge_type("Edge Count Type"),
                 edge_debounce("Edge Count Debounce"))});
}

static KindSpec hall_effect_v2() {
    using D = QuorbletHallEffectV2;
    return kind<D>(
        {
            value("Value", &D::get_magnetic_flux_density, "uT"),
            value("Count", [](const D &device) { return device.get_counter(false); }),
        },
        // The leading space of " Debounce" must stay: it is part of the key in configuration files.
        {setting(&D::set_counter_config, &D::get_counter_config, integer("High Threshold", -7000, 7000, 2000, " uT"),
                 integer("Low Threshold", -7000, 7000, -2000, " uT"),
                 integer(" Debounce", 0, INT32_MAX, 100'000, " us"))});
}

static KindSpec imu() {
    using D = QuorbIMU;
    return kind<D>({
        value("Orientation", &D::get_orientation, {"Roll", "Pitch", "Yaw"}, "°/100"),
        value("Quaternion", &D::get_quaternion, {"X", "Y", "Z", "W"}),
        value("Acceleration", &D::get_acceleration, {"X", "Y", "Z"}, "g/1000"),
        value("Magnetic Field", &D::get_magnetic_field, {"X", "Y", "Z"}, "µT/10"),
        value("Angular Velocity", &D::get_angular_velocity, {"X", "Y", "Z"}, "8/115 °/s"),
        value("IMU Temperature", &D::get_imu_temperature, "°C/100"),
        // The magnetic field has the names of the acceleration: they are keys in existing configuration files.
        value("All Data", &D::get_all_data,
              {{"Acceleration-X", "g/1000"},
               {"Acceleration-Y", "g/1000"},
               {"Acceleration-Z", "g/1000"},
               {"Acceleration-X", "µT/10"},
               {"Acceleration-Y", "µT/10"},
               {"Acceleration-Z", "µT/10"},
               {"Angular Velocity-X", "8/115 °/s"},
               {"Angular Velocity-Y", "8/115 °/s"},
               {"Angular Velocity-Z", "8/115 °/s"},
               {"IMU Temperature", "°C/100"}}),
        chip_temperature("°C/10"),
    });
}

template <class D> static KindSpec fused_imu() {
    return kind<D>({
        value("Orientation", &D::get_orientation, {"Heading", "Roll", "Pitch"}, "°/16"),
        value("Linear Acceleration", &D::get_linear_acceleration, {"X", "Y", "Z"}, "1/100 m/s²"),
        value("Gravity Vector", &D::get_gravity_vector, {"X", "Y", "Z"}, "1/100 m/s²"),
        value("Quaternion", &D::get_quaternion, {"W", "X", "Y", "Z"}, "1/16383"),
        value("Acceleration", &D::get_acceleration, {"X", "Y", "Z"}, "1/100 m/s²"),
        value("Magnetic Field", &D::get_magnetic_field, {"X", "Y", "Z"}, "1/16 µT "),
        value("Angular Velocity", &D::get_angular_velocity, {"X", "Y", "Z"}, "1/16 °/s"),
        value("Temperature", &D::get_temperature, "°C"),
        chip_temperature("°C/10"),
    });
}

static KindSpec laser_range_finder_v2() {
    using D = QuorbletLaserRangeFinderV2;
    auto yes_or_no = [](const char *name, const char *preset) {
        return choice(name, {{"Yes", true}, {"No", false}}, preset);
    };
    auto configure = [](const D &device, int acquisition_count, bool quick_termination, int threshold,
                        bool automatic_frequency, int frequency) {
        device.set_configuration(acquisition_count, quick_termination, threshold, automatic_frequency ? 0 : frequency);
    };
    auto is_configured = [](const D &device, int acquisition_count, bool quick_termination, int threshold,
                            bool automatic_frequency, int frequency) {
        return device.get_configuration().as_tuple() ==
               std::tuple(acquisition_count, quick_termination, threshold, automatic_frequency ? 0 : frequency);
    };
    return kind<D>(
        {
            value("Distance", &D::get_distance, "cm"),
            value("Velocity", &D::get_velocity, "1/100 m/s"),
        },
        {
            setting(&D::set_enable, is_on_or_unwanted(&D::get_enable), yes_or_no("Enable Laser", "No")),
            setting(configure, is_configured, integer("Acquisition Count", 1, 255, 128),
                    yes_or_no("Enable Quick Termination", "No"), integer("Threshold Value", 0, 255, 0),
                    yes_or_no("Enable Automatic Frequency (Disable for Velocity Measurement)", "Yes"),
                    integer("Manual Measurement Frequency", 10, 500, 10, "Hz")),
        });
}

template <class D> static KindSpec load_cell(int longest_average) {
    return kind<D>(
        {
            value("Weight", &D::get_weight, "gram"),
            chip_temperature(),
        },
        {
            setting(&D::set_moving_average, &D::get_moving_average,
                    integer("Moving Average Length", 1, longest_average, 4)),
            setting(&D::set_configuration, &D::get_configuration,
                    choice("Rate", {{"10Hz", D::RATE_10HZ}, {"80Hz", D::RATE_80HZ}}, "10Hz"),
                    choice("Gain", {{"128x", D::GAIN_128X}, {"64x", D::GAIN_64X}, {"32x", D::GAIN_32X}}, "128x")),
        });
}

template <class D> static KindSpec motion_detector() {
    return kind<D>({value("Motion Detected", &D::get_motion_detected), chip_temperature()});
}

// Movement, position, distance and weight.
std::vector<KindSpec> motion_specs() {
    return {
        accelerometer(),
        accelerometer_v2(),
        compass(),
        kind<QuorbletDistanceIR>({
            value("Distance", &QuorbletDistanceIR::get_distance, "mm"),
            value("Analog Value", &QuorbletDistanceIR::get_analog_value),
        }),
        distance_ir_v2(),
        kind<QuorbletDistanceUS>(
            {value("Distance Value", &QuorbletDistanceUS::get_distance_value)},
            {setting(&QuorbletDistanceUS::set_moving_average, &QuorbletDistanceUS::get_moving_average,
                     integer("Moving Average Length", 0, 100, 20))}),
        distance_us_v2(),
        gps<QuorbletGPS>({{"Latitude", "deg/1000000"},
                          {"NS"},
                          {"Longitude", "deg/1000000"},
                          {"EW"},
                          {"PDOP", "1/100"},
                          {"HDOP", "1/100"},
                          {"VDOP", "1/100"},
                          {"EPE", "cm"}},
                         {"Fix", "Satellites View", "Satellites Used"}),
        gps<QuorbletGPSV2>({{"Latitude", "deg/1000000"}, {"NS"}, {"Longitude", "deg/1000000"}, {"EW"}},
                           {"Fix", "Satellites View"}),
        hall_effect(),
        hall_effect_v2(),
        imu(),
        fused_imu<QuorbIMUV2>(),
        fused_imu<QuorbletIMUV3>(),
        kind<QuorbletLaserRangeFinder>({
            value("Distance", &QuorbletLaserRangeFinder::get_distance, "cm"),
            value("Velocity", &QuorbletLaserRangeFinder::get_velocity, "1/100 m/s"),
        }),
        laser_range_finder_v2(),
        kind<QuorbletLine>({value("Reflectivity", &QuorbletLine::get_reflectivity)}),
        load_cell<QuorbletLoadCell>(40),
        load_cell<QuorbletLoadCellV2>(100),
        motion_detector<QuorbletMotionDetector>(),
        motion_detector<QuorbletMotionDetectorV2>(),
        kind<QuorbletTilt>({value("State", &QuorbletTilt::get_tilt_state)}),
    };
}
