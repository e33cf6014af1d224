#include "bindings/quorblet_io16_v2.h"
#include "plugin_system/plugins/io16_v2/pin_channels.h"

namespace io16_v2 {

static void build(ControlRows &panel, const QuorbletIO16V2 &device) {
    QStringList pins;
    for (int channel = 0; channel < 16; ++channel)
        pins += QString("%1 (%2%3)").arg(channel).arg(channel < 8 ? 'A' : 'B').arg(channel % 8);
    new PinPanel(panel, pin_channels(device, pins));
}

static const RegisterTab<ControlTab<QuorbletIO16V2, build>> registered{"io16_v2"};

} // namespace io16_v2
