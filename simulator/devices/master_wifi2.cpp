#include "simulator/behaviour.h"

namespace {

constexpr const char *SETTINGS[] = {"get_wifi2_authentication_secret", "get_wifi2_configuration",
                                    "get_wifi2_client_configuration",  "get_wifi2_client_hostname",
                                    "get_wifi2_client_password",       "get_wifi2_ap_configuration",
                                    "get_wifi2_ap_password",           "get_wifi2_mesh_configuration",
                                    "get_wifi2_mesh_router_ssid",      "get_wifi2_mesh_router_password"};

const json NO_ADDRESS = {0, 0, 0, 0};

struct Network {
    json ip, subnet_mask, gateway;
};

const Network ROUTER = {{192, 168, 178, 44}, {255, 255, 255, 0}, {192, 168, 178, 1}};
const Network OWN = {{192, 168, 42, 1}, {255, 255, 255, 0}, {192, 168, 42, 1}};

// Adds the addresses in use: the configured ones, or those assigned by DHCP.
void add_addresses(json &status, const std::string &prefix, const json &configuration, const Network &lease) {
    const bool is_static = configuration["ip"] != NO_ADDRESS;
    status[prefix + "ip"] = is_static ? configuration["ip"] : lease.ip;
    status[prefix + "subnet_mask"] = is_static ? configuration["subnet_mask"] : lease.subnet_mask;
    status[prefix + "gateway"] = is_static ? configuration["gateway"] : lease.gateway;
}

// From the version since on, the firmware only reports whether there is a password.
void hide_password(SimulatedDevice &device, const std::string &getter, const json &since) {
    device.answer(getter, [&device, getter, since]() -> json {
        const json password = device.get(getter);
        return password == "" || device.get("get_wifi2_firmware_version") < since ? password : json("-");
    });
}

json get_status(SimulatedDevice &device) {
    const json client = device.get("get_wifi2_client_configuration"), ap = device.get("get_wifi2_ap_configuration");
    json status = {{"client_enabled", client["enable"]},
                   {"client_status", client["enable"] == true ? 5 : 0},
                   {"client_mac_address", {94, 207, 127, 10, 4, 192}},
                   {"client_rx_count", int(1'300 * device.seconds())},
                   {"client_tx_count", int(8'000 * device.seconds())},
                   {"client_rssi", int(-61 + 6 * wave(device, 30s))},
                   {"ap_enabled", ap["enable"]},
                   {"ap_mac_address", {94, 207, 127, 10, 4, 193}},
                   {"ap_rx_count", int(200 * device.seconds())},
                   {"ap_tx_count", int(900 * device.seconds())},
                   {"ap_connected_count", ap["enable"] == true ? 3 : 0}};
    add_addresses(status, "client_", client, ROUTER);
    add_addresses(status, "ap_", ap, OWN);
    return status;
}

void serve_mesh(SimulatedDevice &device) {
    device.live("get_wifi2_mesh_common_status", [&]() -> json {
        const bool enabled = device.get("get_wifi2_mesh_configuration")["enable"];
        return {{"status", enabled ? 4 : 0},
                {"root_node", enabled},
                {"root_candidate", enabled},
                {"connected_nodes", enabled ? 2 : 0},
                {"rx_count", int(700 * device.seconds())},
                {"tx_count", int(3'000 * device.seconds())}};
    });
    device.live("get_wifi2_mesh_client_status", [&] {
        const json mesh = device.get("get_wifi2_mesh_configuration");
        json status = {{"hostname", device.get("get_wifi2_client_hostname")},
                       {"mac_address", {94, 207, 127, 10, 4, 192}}};
        add_addresses(
            status, "",
            {{"ip", mesh["root_ip"]}, {"subnet_mask", mesh["root_subnet_mask"]}, {"gateway", mesh["root_gateway"]}},
            ROUTER);
        return status;
    });
    device.live("get_wifi2_mesh_ap_status", [&] {
        json status = {
            {"ssid", device.get("get_wifi2_mesh_configuration")["group_ssid_prefix"].get<std::string>() + "_7F0A04"},
            {"mac_address", {94, 207, 127, 10, 4, 193}}};
        add_addresses(status, "", {{"ip", NO_ADDRESS}}, OWN);
        return status;
    });
}

const Behaviour wifi2("master", [](SimulatedDevice &device) {
    device.set("get_wifi2_firmware_version", {2, 1, 5});
    device.set("get_wifi2_configuration",
               {{"port", 4223}, {"websocket_port", 4280}, {"website_port", 80}, {"phy_mode", 1}, {"website", 1}});
    device.set("get_wifi2_client_configuration", {{"enable", true}, {"ssid", "Workshop"}});
    device.set("get_wifi2_client_hostname", "quorb-wifi");
    device.set("get_wifi2_client_password", "screws and nuts");
    device.set("get_wifi2_ap_configuration", {{"enable", true}, {"ssid", "Quorb Stack"}, {"channel", 1}});
    device.set("get_wifi2_mesh_configuration", {{"group_id", {26, 254, 52, 0, 0, 0}},
                                                {"group_ssid_prefix", "QUORB_MESH"},
                                                {"gateway_ip", {192, 168, 178, 20}},
                                                {"gateway_port", 4240}});
    device.set("get_wifi2_mesh_router_ssid", "Workshop");
    hide_password(device, "get_wifi2_client_password", {2, 1, 3});
    hide_password(device, "get_wifi2_ap_password", {2, 1, 3});
    hide_password(device, "get_wifi2_mesh_router_password", {2, 1, 4});

    // Settings are lost on reset unless they were saved. Tests can set the result of saving to make it fail.
    device.on("save_wifi2_configuration", [&] {
        if (device.get("save_wifi2_configuration") != 0)
            return;
        for (const char *getter : SETTINGS)
            device.set(getter, device.get(getter));
    });
    device.live("get_wifi2_status", [&] { return get_status(device); });
    serve_mesh(device);
});

} // namespace
