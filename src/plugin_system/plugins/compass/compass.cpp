#include <cmath>

#include "plugin_system/parts/measuring_panel.h"
#include "plugin_system/plugins/compass/calibration.h"
#include "plugin_system/plugins/compass/compass_widget.h"
#include "widgets/fixed_size_label.h"

namespace compass {

static double degrees(double radians) {
    return radians * 180 / M_PI;
}

static void build(MeasuringPanel &panel, const QuorbletCompass &device) {
    auto *heading = named(new FixedSizeLabel, "Heading");
    auto *inclination = named(new FixedSizeLabel, "Inclination");
    heading->reserve({"Heading: 360°"});
    inclination->reserve({"Inclination: -90°"});
    auto *labels = new QWidget;
    auto *column = new QVBoxLayout(labels);
    column->addWidget(heading);
    column->addWidget(inclination);
    auto *rose = new CompassWidget;

    auto *plot = panel.add_plot("Magnetic Flux Density [µT]",
                                {{"X", Qt::red, 1, plain_text(" µT")},
                                 {"Y", Qt::darkGreen, 1, plain_text(" µT")},
                                 {"Z", Qt::blue, 1, plain_text(" µT")}},
                                {.extra_key_widgets = {rose, labels}, .y_resolution = 1});
    panel.tab.poll([device] { return device.get_magnetic_flux_density(); },
                   [=](const QuorbletCompass::MagneticFluxDensity &density) {
                       const double x = density.x, y = density.y, z = density.z;
                       plot->set_value(0, round_half_even(x / 100));
                       plot->set_value(1, round_half_even(y / 100));
                       plot->set_value(2, round_half_even(z / 100));
                       double angle = degrees(std::atan2(y, x));
                       if (angle < 0)
                           angle += 360;
                       rose->set_angle(angle);
                       heading->setText(QString("Heading: %1°").arg(round_half_even(angle)));
                       inclination->setText(
                           QString("Inclination: %1°").arg(round_half_even(degrees(std::atan2(z, std::hypot(y, x))))));
                   },
                   50);

    using Configuration = QuorbletCompass::Configuration;
    const Access<Configuration> configuration = {
        [device] { return device.get_configuration(); },
        [device](const Configuration &changed) { device.set_configuration(changed.data_rate, true); }};
    panel.add_settings(configuration, {.write_back = WriteBack::changed})
        ->add("Data Rate:", &Configuration::data_rate, choice({"100 Hz", "200 Hz", "400 Hz", "600 Hz"}));
    panel.add_control(
        make_dialog_button("Calibrate", [&tab = panel.tab, device] { return new Calibration(tab, device); }));
}

static const RegisterTab<MeasuringTab<QuorbletCompass, build>> registered{"compass"};

} // namespace compass
