#pragma once

#include "plugin_system/parts/measuring_panel.h"

// Configuration of a sensor that measures distance and velocity at once, as shown in the controls. In the device, a
// threshold or frequency of 0 means automatic.
struct LaserConfiguration {
    uint8_t acquisition_count = 0;
    bool quick_termination = false;
    uint8_t threshold = 0;
    bool automatic_threshold = true;
    uint16_t frequency = 0; // Hz
    bool automatic_frequency = true;
};

constexpr uint8_t MIN_LASER_THRESHOLD = 1;
constexpr uint16_t MIN_LASER_FREQUENCY = 10;

template <class Dev>
SettingsGroup<LaserConfiguration> *add_laser_configuration(MeasuringPanel &panel, const Dev &device) {
    const Access<LaserConfiguration> access{
        [device]() -> LaserConfiguration {
            const auto [count, quick, threshold, frequency] = device.get_configuration();
            return {count,
                    quick,
                    std::max(threshold, MIN_LASER_THRESHOLD),
                    threshold == 0,
                    std::max(frequency, MIN_LASER_FREQUENCY),
                    frequency == 0};
        },
        [device](const LaserConfiguration &configuration) {
            device.set_configuration(configuration.acquisition_count, configuration.quick_termination,
                                     configuration.automatic_threshold ? 0 : configuration.threshold,
                                     configuration.automatic_frequency ? 0 : configuration.frequency);
        }};
    return panel.add_settings(access, {.write_back = WriteBack::always});
}

// Adds two rows of controls.
inline void add_laser_controls(MeasuringPanel &panel, SettingsGroup<LaserConfiguration> *configuration) {
    panel.next_control_row();
    auto *frequency = number(MIN_LASER_FREQUENCY, 500, MIN_LASER_FREQUENCY);
    configuration->add("Frequency [Hz]:", &LaserConfiguration::frequency, frequency)
        ->add({}, &LaserConfiguration::automatic_frequency, flag("Automatic Frequency (Disable for Velocity)"))
        ->add({}, &LaserConfiguration::quick_termination, flag("Quick Termination"));
    panel.pack_controls();
    panel.next_control_row();
    auto *threshold = number(MIN_LASER_THRESHOLD, 255, MIN_LASER_THRESHOLD);
    configuration->add("Threshold:", &LaserConfiguration::threshold, threshold)
        ->add({}, &LaserConfiguration::automatic_threshold, flag("Automatic Threshold"))
        ->add("Acquisition Count:", &LaserConfiguration::acquisition_count, number(1, 255, 128));
    panel.pack_controls();
    configuration->enable_if({frequency}, [](const auto &values) { return !values.automatic_frequency; });
    configuration->enable_if({threshold}, [](const auto &values) { return !values.automatic_threshold; });
}

// The plot and the average length of one measured quantity.
struct LaserMeasurement {
    QWidget *plot;
    QSpinBox *average_length;

    void set_visible(bool visible) const {
        plot->setVisible(visible);
        show_row(average_length, visible);
    }
};

struct LaserMeasurements {
    LaserMeasurement distance, velocity;
};

inline QString format_distance(PlotValue cm) {
    return cm < 100 ? cm.text() + " cm" : fixed(cm / 100, 2) + " m";
}

template <class Dev>
LaserMeasurements add_laser_measurements(MeasuringPanel &panel, const Dev &device, int max_average_length) {
    const auto *distance = panel.plot_value([device] { return device.get_distance(); },
                                            {"Distance", "Distance [cm]", 1, 1, format_distance}, {}, 25);
    const auto *velocity = panel.plot_value([device] { return device.get_velocity(); },
                                            {"Velocity", "Velocity [m/s]", 0.01, 100, fixed_text(2, " m/s")}, {}, 25);
    const LaserMeasurements measurements{{distance->widget(), number(0, max_average_length, 10)},
                                         {velocity->widget(), number(0, max_average_length, 10)}};
    using MovingAverage = typename Dev::MovingAverage;
    panel.add_settings(access(device, &Dev::get_moving_average, &Dev::set_moving_average))
        ->add("Moving Average for Distance:", &MovingAverage::distance_average_length,
              measurements.distance.average_length)
        ->add("Moving Average for Velocity:", &MovingAverage::velocity_average_length,
              measurements.velocity.average_length);
    return measurements;
}
