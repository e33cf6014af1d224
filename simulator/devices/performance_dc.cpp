#include "simulator/devices/dc_motor.h"

static const Behaviour performance_dc("performance_dc", [](SimulatedDevice &device) {
    auto motor = equip_dc_motor_v2(device);
    device.live("get_power_statistics", [=] { return json{24000, motor->current(), 250 + motor->current() / 20}; });
    for (const char *led : {"get_error_led_config", "get_cw_led_config", "get_ccw_led_config", "get_gpio_led_config"})
        device.set(led, 3);
    watch_inputs(device, [&] { device.store("get_velocity", 0); }, [=] { motor->full_brake(); });
});
