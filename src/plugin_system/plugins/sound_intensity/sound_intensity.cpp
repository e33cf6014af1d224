#include "bindings/quorblet_sound_intensity.h"
#include "plugin_system/parts/measuring_panel.h"
#include "widgets/level_bar.h"

namespace sound_intensity {

static void build(MeasuringPanel &panel, const QuorbletSoundIntensity &device) {
    auto *bar = new LevelBar(0, 3200);
    panel.plot_value([device] { return device.get_intensity(); }, {"Intensity Value", "Intensity Value", 1},
                     {.extra_key_widgets = {bar}, .update_interval = 0.025}, 25,
                     [bar](qint64 intensity) { bar->set_value(int(intensity)); });
}

static const RegisterTab<MeasuringTab<QuorbletSoundIntensity, build>> registered{"sound_intensity"};

} // namespace sound_intensity
