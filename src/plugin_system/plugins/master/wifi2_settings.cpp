#include "plugin_system/plugins/master/wifi2_settings.h"

#include <algorithm>
#include <functional>
#include <vector>

#include "bindings/error.h"
#include "plugin_system/parts/access.h"

namespace master {

namespace {

struct Step {
    std::function<void()> write;
    std::function<bool()> is_stored; // empty if the setting can't be read back
};

// Settings in the order in which they are written to the extension.
class Steps {
public:
    explicit Steps(const QuorbMaster &master) : master_(master) {}

    template <class Get, class Set, class Value>
    void add(int function_id, Get get, Set set, const Value &value, bool compare = true) {
        const auto setting = access(master_, get, set);
        Step step;
        step.write = [master = master_, function_id, setting, value] {
            master.set_response_expected(function_id, true); // so that errors are noticed
            setting.write(value);
        };
        if (compare)
            step.is_stored = [setting, value] { return setting.read() == value; };
        steps_.push_back(step);
    }

    void write() const {
        for (const Step &step : steps_)
            step.write();
    }

    bool are_stored() const {
        return std::ranges::all_of(steps_, [](const Step &step) { return !step.is_stored || step.is_stored(); });
    }

private:
    const QuorbMaster master_;
    std::vector<Step> steps_;
};

Steps make_steps(const QuorbMaster &master, const Wifi2Features &features, const Wifi2Settings &settings) {
    using M = QuorbMaster;
    Steps steps(master);
    steps.add(M::FUNCTION_SET_WIFI2_AUTHENTICATION_SECRET, &M::get_wifi2_authentication_secret,
              &M::set_wifi2_authentication_secret, settings.secret);
    steps.add(M::FUNCTION_SET_WIFI2_CONFIGURATION, &M::get_wifi2_configuration, &M::set_wifi2_configuration,
              settings.general);
    steps.add(M::FUNCTION_SET_WIFI2_CLIENT_CONFIGURATION, &M::get_wifi2_client_configuration,
              &M::set_wifi2_client_configuration, settings.client);
    steps.add(M::FUNCTION_SET_WIFI2_CLIENT_HOSTNAME, &M::get_wifi2_client_hostname, &M::set_wifi2_client_hostname,
              settings.client_hostname);
    steps.add(M::FUNCTION_SET_WIFI2_AP_CONFIGURATION, &M::get_wifi2_ap_configuration, &M::set_wifi2_ap_configuration,
              settings.access_point);
    if (settings.client_password)
        steps.add(M::FUNCTION_SET_WIFI2_CLIENT_PASSWORD, &M::get_wifi2_client_password, &M::set_wifi2_client_password,
                  *settings.client_password, !features.hides_passwords);
    if (settings.access_point_password)
        steps.add(M::FUNCTION_SET_WIFI2_AP_PASSWORD, &M::get_wifi2_ap_password, &M::set_wifi2_ap_password,
                  *settings.access_point_password, !features.hides_passwords);
    if (!features.mesh)
        return steps;

    steps.add(M::FUNCTION_SET_WIFI2_MESH_CONFIGURATION, &M::get_wifi2_mesh_configuration,
              &M::set_wifi2_mesh_configuration, settings.mesh);
    if (settings.mesh_router_password)
        steps.add(M::FUNCTION_SET_WIFI2_MESH_ROUTER_PASSWORD, &M::get_wifi2_mesh_router_password,
                  &M::set_wifi2_mesh_router_password, *settings.mesh_router_password, !features.hides_mesh_password);
    steps.add(M::FUNCTION_SET_WIFI2_MESH_ROUTER_SSID, &M::get_wifi2_mesh_router_ssid, &M::set_wifi2_mesh_router_ssid,
              settings.mesh_router_ssid);
    return steps;
}

} // namespace

Wifi2Features::Wifi2Features(const Version &master, const Version &extension)
    : mesh(master >= Version{2, 4, 2} && extension >= Version{2, 1, 0}),
      website_switch(extension >= Version{2, 1, 0}),
      tells_encryption(extension >= Version{2, 1, 4}),
      hides_passwords(extension >= Version{2, 1, 3}),
      hides_mesh_password(extension >= Version{2, 1, 4}) {}

Wifi2Settings read_wifi2_settings(const QuorbMaster &master, const Wifi2Features &features) {
    Wifi2Settings settings{};
    settings.secret = master.get_wifi2_authentication_secret();
    settings.general = master.get_wifi2_configuration();
    settings.client = master.get_wifi2_client_configuration();
    settings.client_hostname = master.get_wifi2_client_hostname();
    if (features.tells_encryption)
        settings.client_password = master.get_wifi2_client_password();
    settings.access_point = master.get_wifi2_ap_configuration();
    if (features.mesh) {
        settings.mesh = master.get_wifi2_mesh_configuration();
        settings.mesh_router_password = master.get_wifi2_mesh_router_password();
        settings.mesh_router_ssid = master.get_wifi2_mesh_router_ssid();
    }
    return settings;
}

SaveResult save_wifi2_settings(const QuorbMaster &master, const Wifi2Features &features,
                               const Wifi2Settings &settings) {
    const Steps steps = make_steps(master, features, settings);
    QString failure = "Could not save WIFI configuration: Error Code 1:\n\n";
    try {
        steps.write();
        failure = "Could not save WIFI configuration: Error Code 2:\n\n";
        if (const int result = master.save_wifi2_configuration(); result != 0)
            return {false, "Could not save WIFI configuration. Error Code 3:\n\n Quorblet reported error " +
                               QString::number(result)};
        failure = "Could not save WIFI configuration: ";
        if (!steps.are_stored())
            return {false, "Could not save WIFI configuration: Error Code 4."};
        return {true, "Successfully saved WIFI configuration.\n"
                      "New configuration will be used after reset of the Master Quorb."};
    } catch (const Error &error) {
        return {false, failure + error.what()};
    }
}

} // namespace master
