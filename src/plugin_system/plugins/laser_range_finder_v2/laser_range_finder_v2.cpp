#include "bindings/quorblet_laser_range_finder_v2.h"
#include "plugin_system/plugins/laser_range_finder/laser_range_finder_panel.h"

namespace laser_range_finder_v2 {

using Dev = QuorbletLaserRangeFinderV2;

static void build(MeasuringPanel &panel, const Dev &device) {
    auto *configuration = add_laser_configuration(panel, device);
    auto *laser = panel.add_settings(access(device, &Dev::get_enable, &Dev::set_enable));
    const LaserMeasurement velocity = add_laser_measurements(panel, device, 255).velocity;
    laser->add({}, flag("Enable Laser"));
    panel.pack_controls();
    add_laser_controls(panel, configuration);

    velocity.set_visible(false);
    configuration->follow(
        [velocity](const LaserConfiguration &values) { velocity.set_visible(!values.automatic_frequency); });
}

static const RegisterTab<MeasuringTab<Dev, build>> registered{"laser_range_finder_v2"};

} // namespace laser_range_finder_v2
