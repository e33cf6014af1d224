#include "bindings/quorblet_dual_relay.h"
#include "plugin_system/plugins/dual_relay/relay_panel.h"

namespace dual_relay {

static void build(ControlRows &panel, const QuorbletDualRelay &device) {
    const QString folder = "plugin_system/plugins/dual_relay/";
    build_relays(panel,
                 {
                     .read =
                         [device] {
                             const auto state = device.get_state();
                             return std::vector{state.relay1, state.relay2};
                         },
                     .write = [device](int relay, bool on) { device.set_selected_state(relay, on); },
                     .monoflop = channel_monoflop(device),
                 },
                 {{{1, {folder + "relay_a1.bmp", folder + "relay_b1.bmp"}, "Relay 1"}},
                  {{2, {folder + "relay_a2.bmp", folder + "relay_b2.bmp"}, "Relay 2"}}});
}

static const RegisterTab<ControlTab<QuorbletDualRelay, build>> registered{"dual_relay"};

} // namespace dual_relay
