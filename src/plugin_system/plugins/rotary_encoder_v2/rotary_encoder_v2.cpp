#include "bindings/quorblet_rotary_encoder_v2.h"
#include "plugin_system/plugins/rotary_encoder/rotary_encoder_panel.h"

namespace rotary_encoder_v2 {

static void build(MeasuringPanel &panel, const QuorbletRotaryEncoderV2 &device) {
    KnobWidget *dial = rotary_encoder::build_rotary_encoder(panel, device);
    read_at_start(
        panel.tab, [device] { return device.is_pressed(); }, [dial](bool pressed) { dial->set_pressed(pressed); });
}

static const RegisterTab<MeasuringTab<QuorbletRotaryEncoderV2, build>> registered{"rotary_encoder_v2"};

} // namespace rotary_encoder_v2
