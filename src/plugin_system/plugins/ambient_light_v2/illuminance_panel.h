#pragma once

#include <QStackedWidget>

#include "plugin_system/parts/measuring_panel.h"
#include "plugin_system/plugins/ambient_light/brightness_swatch.h"
#include "widgets/readable_color.h"
#include "widgets/utilities.h"

// Returns the value that the device reports for more light than the range allows, in 1/100 lx.
inline qint64 get_illuminance_beyond(std::optional<qint64> range) {
    constexpr std::array<qint64, 6> BEYOND = {6'400'001, 3'200'001, 1'600'001, 800'001, 130'001, 60'001};
    constexpr qint64 BEYOND_UNLIMITED = 12'000'000;
    return range && *range < qint64(BEYOND.size()) ? BEYOND[size_t(*range)] : BEYOND_UNLIMITED;
}

// A device that clamps values to its range also has an unlimited one, and reports 0 if it can't measure the light.
template <class Dev> void build_illuminance(MeasuringPanel &panel, const Dev &device, double resolution, bool clamps) {
    auto *warnings = new QStackedWidget; // at most one is shown
    const auto warning = [warnings](const QString &text, const QString &color) {
        auto *label = named(new QLabel(text), text);
        set_text_color(label, color);
        warnings->addWidget(label);
        return label;
    };
    warnings->hide();
    auto *out_of_range = warning("Illuminance is out-of-range", "red");
    auto *invalid = warning("Illuminance is invalid", "magenta");
    auto *brightness = new BrightnessSwatch;
    auto *plot = panel.add_plot({"Illuminance", "Illuminance [lx]", resolution, 100, fixed_text(2, " lx (Lux)")},
                                {.extra_key_widgets = {warnings, brightness}});

    std::vector<std::pair<QString, int>> ranges = {
        {"0 - 64000 lx", Dev::ILLUMINANCE_RANGE_64000LUX}, {"0 - 32000 lx", Dev::ILLUMINANCE_RANGE_32000LUX},
        {"0 - 16000 lx", Dev::ILLUMINANCE_RANGE_16000LUX}, {"0 - 8000 lx", Dev::ILLUMINANCE_RANGE_8000LUX},
        {"0 - 1300 lx", Dev::ILLUMINANCE_RANGE_1300LUX},   {"0 - 600 lx", Dev::ILLUMINANCE_RANGE_600LUX}};
    if (clamps)
        ranges.insert(ranges.begin(), {"Unlimited", Dev::ILLUMINANCE_RANGE_UNLIMITED});
    QComboBox *range = choice_of_values(ranges);

    QWidget *legend = plot->widget()->get_key_item(0);
    panel.tab.poll([device] { return device.get_illuminance(); },
                   [=](qint64 illuminance) {
                       const qint64 beyond = get_illuminance_beyond(get_value(range));
                       plot->set_value(0, illuminance);
                       brightness->set_illuminance(illuminance, beyond);
                       if (!clamps)
                           return;
                       QLabel *warning = illuminance == 0 ? invalid : illuminance >= beyond ? out_of_range : nullptr;
                       warnings->setVisible(warning);
                       if (warning)
                           warnings->setCurrentWidget(warning);
                       set_style(legend, warning ? warning->styleSheet() : QString());
                   },
                   100);

    using Configuration = typename Dev::Configuration;
    panel
        .add_settings(access(device, &Dev::get_configuration, &Dev::set_configuration),
                      {.write_back = WriteBack::each_change, .on_failure = OnFailure::ignore})
        ->add("Illuminance Range:", &Configuration::illuminance_range, range)
        ->add("Integration Time:", &Configuration::integration_time,
              choice({"50 ms", "100 ms", "150 ms", "200 ms", "250 ms", "300 ms", "350 ms", "400 ms"}));
}
