#include "bindings/quorblet_particulate_matter.h"
#include "plugin_system/parts/measuring_panel.h"
#include "widgets/fixed_size_label.h"

namespace particulate_matter {

static void build(MeasuringPanel &panel, const QuorbletParticulateMatter &device) {
    const ValueFormatter formatter = plain_text(" µg/m³");
    auto *plot = panel.add_plot(
        "PM Concentration [µg/m³]",
        {{"PM1.0", Qt::red, 1, formatter}, {"PM2.5", Qt::darkGreen, 1, formatter}, {"PM10.0", Qt::blue, 1, formatter}},
        {.y_resolution = 1});
    const auto add_value = [&panel](const QString &label, const QString &initial) {
        auto *value = new FixedSizeLabel(initial);
        panel.add_control({label, value});
        return value;
    };
    auto *counts = add_value("PM Count > 0.3, 0.5, 1.0, 2.5, 5.0, 10.0 µm:", "0, 0, 0, 0, 0, 0");
    panel.add_settings(access(device, &QuorbletParticulateMatter::get_enable, &QuorbletParticulateMatter::set_enable))
        ->add({}, flag("Enable Sensor"));
    panel.next_control_row();
    auto *sensor_version = add_value("Sensor Version:", "0");
    auto *last_error_code = add_value("Last Error Code:", "0");
    auto *framing_errors = add_value("Framing Errors:", "0");
    auto *checksum_errors = add_value("Checksum Errors:", "0");

    panel.tab.poll([device] { return device.get_pm_concentration(); },
                   [plot](const auto &concentration) {
                       plot->set_value(0, concentration.pm10);
                       plot->set_value(1, concentration.pm25);
                       plot->set_value(2, concentration.pm100);
                   },
                   100);
    panel.tab.poll([device] { return device.get_pm_count(); },
                   [counts](const auto &count) {
                       QStringList texts;
                       std::apply([&](auto... number) { (texts.append(QString::number(number)), ...); },
                                  count.as_tuple());
                       counts->setText(texts.join(", "));
                   },
                   100);
    panel.tab.read_every(
        1000, [device] { return device.get_sensor_info(); },
        [=](const auto &info) {
            sensor_version->setText(QString::number(info.sensor_version));
            last_error_code->setText(QString::number(info.last_error_code));
            framing_errors->setText(QString::number(info.framing_error_count));
            checksum_errors->setText(QString::number(info.checksum_error_count));
        });
}

static const RegisterTab<MeasuringTab<QuorbletParticulateMatter, build>> registered{"particulate_matter"};

} // namespace particulate_matter
