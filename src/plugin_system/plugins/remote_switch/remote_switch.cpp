#include "bindings/quorblet_remote_switch.h"
#include "plugin_system/parts/control_rows.h"
#include "plugin_system/plugins/remote_switch/socket_form.h"

namespace remote_switch {

using Dev = QuorbletRemoteSwitch;

static void build(ControlRows &rows, const Dev &device) {
    Transmitter transmitter = make_transmitter(device);
    transmitter.first_generation = true;
    transmitter.only_type_a = rows.tab.firmware_version() < Version{2, 0, 1};
    transmitter.switch_a = std::bind_front(&Dev::switch_socket, device); // available in every firmware
    rows.tab.layout()->setAlignment(&rows, Qt::AlignHCenter);
    rows.add_row(new SocketForm(rows.tab, transmitter));
}

static const RegisterTab<ControlTab<Dev, build>> registered{"remote_switch"};

} // namespace remote_switch
