#include "bindings/quorblet_rotary_encoder.h"
#include "plugin_system/plugins/rotary_encoder/rotary_encoder_panel.h"

namespace rotary_encoder {

static void build(MeasuringPanel &panel, const QuorbletRotaryEncoder &device) {
    KnobWidget *dial = build_rotary_encoder(panel, device);
    const bool inverted = panel.tab.firmware_version() < Version{2, 0, 2}; // only is_pressed(), not the callbacks
    read_at_start(
        panel.tab, [device] { return device.is_pressed(); },
        [dial, inverted](bool pressed) { dial->set_pressed(pressed != inverted); });
}

static const RegisterTab<MeasuringTab<QuorbletRotaryEncoder, build>> registered{"rotary_encoder"};

} // namespace rotary_encoder
