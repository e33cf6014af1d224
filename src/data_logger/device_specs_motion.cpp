#include "bindings/quorblet_accelerometer.h"
#include "data_logger/device_rows.h"

// Movement, position and distance.
std::vector<KindSpec> motion_specs() {
    return {
        kind<QuorbletAccelerometer>(
            {
                value("Acceleration", &QuorbletAccelerometer::get_acceleration, {"X", "Y", "Z"}, "g/1000"),
                value("Temperature", &QuorbletAccelerometer::get_temperature, "°C"),
            },
            {
                choice("Data Rate",
                       {{"Off", QuorbletAccelerometer::DATA_RATE_OFF},
                        {"3Hz", QuorbletAccelerometer::DATA_RATE_3HZ},
                        {"6Hz", QuorbletAccelerometer::DATA_RATE_6HZ},
                        {"12Hz", QuorbletAccelerometer::DATA_RATE_12HZ},
                        {"25Hz", QuorbletAccelerometer::DATA_RATE_25HZ},
                        {"50Hz", QuorbletAccelerometer::DATA_RATE_50HZ},
                        {"100Hz", QuorbletAccelerometer::DATA_RATE_100HZ},
                        {"400Hz", QuorbletAccelerometer::DATA_RATE_400HZ},
                        {"800Hz", QuorbletAccelerometer::DATA_RATE_800HZ},
                        {"1600Hz", QuorbletAccelerometer::DATA_RATE_1600HZ}},
                       "100Hz"),
                choice("Full Scale",
                       {{"2g", QuorbletAccelerometer::FULL_SCALE_2G},
                        {"4g", QuorbletAccelerometer::FULL_SCALE_4G},
                        {"6g", QuorbletAccelerometer::FULL_SCALE_6G},
                        {"8g", QuorbletAccelerometer::FULL_SCALE_8G},
                        {"16g", QuorbletAccelerometer::FULL_SCALE_16G}},
                       "4g"),
                choice("Filter Bandwidth",
                       {{"800Hz", QuorbletAccelerometer::FILTER_BANDWIDTH_800HZ},
                        {"400Hz", QuorbletAccelerometer::FILTER_BANDWIDTH_400HZ},
                        {"200Hz", QuorbletAccelerometer::FILTER_BANDWIDTH_200HZ},
                        {"50Hz", QuorbletAccelerometer::FILTER_BANDWIDTH_50HZ}},
                       "200Hz"),
            },
            &QuorbletAccelerometer::set_configuration),
    };
}
