#include "bindings/quorblet_laser_range_finder.h"
#include "plugin_system/plugins/laser_range_finder/laser_range_finder_panel.h"

namespace laser_range_finder {

using Dev = QuorbletLaserRangeFinder;

// There are modules with two different sensors. The old one measures either distance or velocity, in one of several
// modes. The new one measures both, and can be configured.
static void build(MeasuringPanel &panel, const Dev &device) {
    const bool knows_sensor = panel.tab.firmware_version() >= Version{2, 0, 3};
    auto *sensor = panel.add_settings(
        Access<int>{[=] { return knows_sensor ? device.get_sensor_hardware_version() : Dev::VERSION_1; }, {}});
    auto *configuration = knows_sensor ? add_laser_configuration(panel, device) : nullptr;

    auto *modes = choice({"Distance: 1cm resolution, 40m max", "Velocity: 0.10 m/s resolution, 12.70m/s max",
                          "Velocity: 0.25 m/s resolution, 31.75m/s max", "Velocity: 0.50 m/s resolution, 63.50m/s max",
                          "Velocity: 1.00 m/s resolution, 127.00m/s max"});
    modes->setCurrentIndex(-1); // until the mode has been read
    auto *mode = panel.add_settings(access(device, &Dev::get_mode, &Dev::set_mode), {.write_back = WriteBack::always});
    mode->add("Mode:", modes);
    panel.center_controls();
    panel.next_control_row();
    mode->write_back_if(
        [=](int value) { return sensor->values() == Dev::VERSION_1 && value <= Dev::MODE_VELOCITY_MAX_127MS; });

    auto *laser = panel.add_settings(
        Access<bool>{[device] { return device.is_laser_enabled(); },
                     [device](bool enable) { enable ? device.enable_laser() : device.disable_laser(); }});
    const auto [distance, velocity] = add_laser_measurements(panel, device, 50);
    laser->add({}, flag("Enable Laser"));
    panel.pack_controls();
    if (configuration)
        add_laser_controls(panel, configuration);

    const auto show_available_controls = [=, distance = distance, velocity = velocity] {
        const bool is_old = sensor->values() == Dev::VERSION_1;
        const bool is_new = sensor->values() != 0 && !is_old;
        show_row(modes, is_old);
        if (configuration) {
            for (QWidget *control : configuration->widgets())
                show_row(control, is_new);
        }
        const auto selected = get_value(modes);
        distance.set_visible(is_new || (is_old && selected == Dev::MODE_DISTANCE));
        velocity.set_visible((is_new && !configuration->values().automatic_frequency) ||
                             (is_old && selected && selected != Dev::MODE_DISTANCE));
    };
    show_available_controls();
    sensor->follow([=](int) { show_available_controls(); });
    mode->follow([=](int) { show_available_controls(); });
    if (configuration)
        configuration->follow([=](const LaserConfiguration &) { show_available_controls(); });
}

static const RegisterTab<MeasuringTab<Dev, build>> registered{"laser_range_finder"};

} // namespace laser_range_finder
