#include "bindings/quorblet_air_quality.h"
#include "plugin_system/parts/quantities.h"
#include "widgets/fixed_size_label.h"

namespace air_quality {

static const char *get_accuracy_name(int accuracy) {
    switch (accuracy) {
    case QuorbletAirQuality::ACCURACY_UNRELIABLE:
        return "Unreliable";
    case QuorbletAirQuality::ACCURACY_LOW:
        return "Low";
    case QuorbletAirQuality::ACCURACY_MEDIUM:
        return "Medium";
    default:
        return "High";
    }
}

static void build(MeasuringPanel &panel, const QuorbletAirQuality &device) {
    auto *accuracy = named(new FixedSizeLabel("(Accuracy: TBD)"), "Accuracy");
    accuracy->reserve({"(Accuracy: Unreliable)"});
    auto *iaq_index = panel.add_plot({"IAQ Index", "IAQ Index", 1}, {.extra_key_widgets = {accuracy}});
    auto *temperature = panel.add_plot(TEMPERATURE);
    panel.next_plot_row();
    auto *humidity = panel.add_plot(RELATIVE_HUMIDITY);
    auto *air_pressure = panel.add_plot({"Air Pressure", "Air Pressure [hPa]", 0.01, 100, plain_text(" hPa (QFE)")});

    panel.tab.poll([device] { return device.get_all_values(); },
                   [=](const auto &values) {
                       iaq_index->set_value(0, values.iaq_index);
                       accuracy->setText(QString("(Accuracy: %1)").arg(get_accuracy_name(values.iaq_index_accuracy)));
                       temperature->set_value(0, values.temperature);
                       humidity->set_value(0, values.humidity);
                       air_pressure->set_value(0, values.air_pressure);
                   },
                   500);
}

static const RegisterTab<MeasuringTab<QuorbletAirQuality, build>> registered{"air_quality"};

} // namespace air_quality
