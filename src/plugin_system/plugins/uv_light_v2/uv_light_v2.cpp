#include "bindings/quorblet_uv_light_v2.h"
#include "plugin_system/parts/measuring_panel.h"
#include "widgets/index_label.h"
#include "widgets/readable_color.h"

namespace uv_light_v2 {

static void build(MeasuringPanel &panel, const QuorbletUVLightV2 &device) {
    auto *index = new IndexLabel("UVI");
    index->set_index(0);
    auto *plot = panel.add_plot(
        "UV [mW/m²]", {{"UVA", Qt::red, 10, plain_text(" mW/m²")}, {"UVB", Qt::darkGreen, 10, plain_text(" mW/m²")}},
        {.extra_key_widgets = {index}, .y_resolution = 0.1});

    panel
        .add_settings(access(device, &QuorbletUVLightV2::get_configuration, &QuorbletUVLightV2::set_configuration),
                      {.write_back = WriteBack::changed, .on_failure = OnFailure::ignore})
        ->add("Integration Time:", choice({"50 ms", "100 ms", "200 ms", "400 ms", "800 ms"}));
    auto *saturated = new QLabel("Sensor is saturated, choose a shorter integration time!");
    set_text_color(saturated, "red");
    saturated->hide();
    panel.add_control(saturated);

    // A saturated sensor reports -1.
    const auto if_valid = [saturated](auto show) {
        return [=](qint64 value) {
            saturated->setVisible(value < 0);
            if (value >= 0)
                show(value);
        };
    };
    panel.tab.poll([device] { return device.get_uva(); }, if_valid([plot](qint64 uva) { plot->set_value(0, uva); }),
                   100);
    panel.tab.poll([device] { return device.get_uvb(); }, if_valid([plot](qint64 uvb) { plot->set_value(1, uvb); }),
                   100);
    panel.tab.poll([device] { return device.get_uvi(); },
                   if_valid([index](qint64 uvi) { index->set_index(double(uvi) / 10); }), 100);
}

static const RegisterTab<MeasuringTab<QuorbletUVLightV2, build>> registered{"uv_light_v2"};

} // namespace uv_light_v2
