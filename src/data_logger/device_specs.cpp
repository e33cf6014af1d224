#include "data_logger/device_specs.h"

#include <algorithm>

std::vector<KindSpec> communication_specs();
std::vector<KindSpec> control_specs();
std::vector<KindSpec> environment_specs();
std::vector<KindSpec> io_specs();
std::vector<KindSpec> motion_specs();
std::vector<KindSpec> power_specs();
std::vector<KindSpec> temperature_specs();

const std::map<std::string, KindSpec> &device_specs() {
    static const std::map<std::string, KindSpec> specs = [] {
        std::map<std::string, KindSpec> specs;
        for (auto group : {communication_specs, control_specs, environment_specs, io_specs, motion_specs, power_specs,
                           temperature_specs}) {
            for (KindSpec &kind : group())
                specs.emplace(kind.name, std::move(kind));
        }
        return specs;
    }();
    return specs;
}

const ValueSpec *KindSpec::find_value(const std::string &name) const {
    auto found = std::ranges::find(values, name, &ValueSpec::name);
    return found == values.end() ? nullptr : &*found;
}

const Choice *ChoiceOption::find(const std::string &label) const {
    auto found = std::ranges::find(choices, label, &Choice::label);
    return found == choices.end() ? nullptr : &*found;
}
