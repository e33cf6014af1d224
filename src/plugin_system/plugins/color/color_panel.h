#pragma once

#include <memory>

#include "plugin_system/parts/measuring_panel.h"
#include "plugin_system/plugins/ambient_light/brightness_swatch.h"
#include "plugin_system/plugins/color/color_of_temperature.h"
#include "widgets/readable_color.h"
#include "widgets/utilities.h"

// Adds the plots. The device reports illuminance in counts; their value in lux depends on its configuration.
template <class Dev>
void add_color_plots(MeasuringPanel &panel, const Dev &device, QAbstractButton *clear,
                     const std::shared_ptr<const double> &lux_per_count) {
    const auto make_swatch = [] { return new ColorFrame(25, 25, QColor(128, 128, 128)); };
    auto *color_swatch = make_swatch();
    auto *color = panel.add_plot("Color",
                                 {{"R", Qt::red, 1, plain_text()},
                                  {"G", Qt::darkGreen, 1, plain_text()},
                                  {"B", Qt::blue, 1, plain_text()},
                                  {"C", Qt::black, 1, plain_text()}},
                                 {.clear_button = clear, .extra_key_widgets = {color_swatch}, .y_resolution = 1});
    panel.next_plot_row(make_line());
    auto *brightness = new BrightnessSwatch;
    auto *illuminance = panel.add_plot({"Illuminance", "Illuminance [lx]", 0.1, 10, plain_text(" lx (Lux)")},
                                       {.clear_button = clear, .extra_key_widgets = {brightness}});
    auto *temperature_swatch = make_swatch();
    auto *temperature = panel.add_plot({"Color Temperature", "Color Temperature [K]", 1, 1, plain_text(" K")},
                                       {.clear_button = clear, .extra_key_widgets = {temperature_swatch}});

    panel.tab.poll([device] { return device.get_color(); },
                   [=](const auto &counts) {
                       constexpr int SATURATED = 65535;
                       bool any_saturated = false;
                       size_t curve = 0;
                       for (const int count : {counts.r, counts.g, counts.b}) {
                           const bool saturated = count >= SATURATED;
                           any_saturated |= saturated;
                           set_text_color(color->widget()->get_key_item(curve), saturated ? "red" : "");
                           color->set_value(curve++, count);
                       }
                       color->set_value(curve, counts.c);
                       const auto level = [](int count) { return count * 255 / SATURATED; };
                       color_swatch->set_color(QColor(level(counts.r), level(counts.g), level(counts.b)));
                       // The device computes these from the colour, so they are wrong if a channel is saturated.
                       for (const ValuePlot *plot : {illuminance, temperature})
                           set_text_color(plot->widget()->get_key_item(0), any_saturated ? "red" : "");
                   },
                   50);

    panel.tab.poll([device] { return device.get_illuminance(); },
                   [=](qint64 counts) {
                       const qint64 tenths = round_half_even(double(counts) * *lux_per_count * 10);
                       illuminance->set_value(0, tenths);
                       brightness->set_illuminance(tenths / 10, 20000);
                   },
                   100);
    panel.tab.poll([device] { return device.get_color_temperature(); },
                   [=](int kelvin) {
                       temperature->set_value(0, kelvin);
                       const int beyond = kelvin % 100;
                       temperature_swatch->set_color(
                           get_color_of_temperature(kelvin - beyond + (beyond > 50 ? 100 : 0)));
                   },
                   100);
}

// The generations name their functions differently, so each passes its access to the configuration and the light.
template <class Dev, class Configuration>
void build_color(MeasuringPanel &panel, const Dev &device, const Access<Configuration> &configuration,
                 const Access<bool> &light) {
    auto *clear = named(new QPushButton("Clear Graphs"));
    auto lux_per_count = std::make_shared<double>(700.0 / 60 / 154); // default until the configuration is read
    add_color_plots(panel, device, clear, lux_per_count);

    panel.add_settings(configuration)
        ->add("Gain:", &Configuration::gain, choice({"1x", "4x", "16x", "60x"}))
        ->add("Integration Time:", &Configuration::integration_time,
              choice({"2.4 ms", "24 ms", "101 ms", "154 ms", "700 ms"}))
        ->follow([lux_per_count](const Configuration &values) {
            constexpr std::array GAINS = {1.0, 4.0, 16.0, 60.0};
            constexpr std::array INTEGRATION_TIMES_MS = {2.4, 24.0, 101.0, 154.0, 700.0};
            if (values.gain < GAINS.size() && values.integration_time < INTEGRATION_TIMES_MS.size())
                *lux_per_count = 700 / GAINS[values.gain] / INTEGRATION_TIMES_MS[values.integration_time];
        });
    panel.add_settings(light)->add({}, flag("Enable Light"));
    panel.add_control(clear);
}
