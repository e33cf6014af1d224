#pragma once

#include "bindings/device_class.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

// What the names and forms in a kind's tables tell of its behaviour.
class DeviceRules {
public:
    // A function without answer that changes what a getter answers.
    struct Setter {
        const FunctionInfo *getter = nullptr;
        // For enable_x, disable_x, x_on and x_off: what they store.
        std::optional<bool> state;
        // The request is the getter's request followed by its answer, so that no field needs a look.
        bool exact = false;
    };

    // A callback that fires by itself as the client configured it.
    struct PeriodicCallback {
        const CallbackInfo *callback;
        // Gives the values. Missing when the kind's own file must provide them.
        const FunctionInfo *getter = nullptr;
        // Answers a period, or a configuration with a period and perhaps a threshold.
        const FunctionInfo *configuration = nullptr;
        // In the first generation a callback of its own tells that a threshold is reached.
        const FunctionInfo *threshold = nullptr, *debounce = nullptr;
    };

    // Worked out once for each kind.
    static const DeviceRules &of(const DeviceClass &device_class);

    const FunctionInfo *find_function(int id) const { return functions_[size_t(id)]; }
    const FunctionInfo *find_function(std::string_view name) const;
    const Setter &find_setter(const FunctionInfo &function) const { return setters_[size_t(function.id)]; }
    const std::vector<PeriodicCallback> &periodic_callbacks() const { return periodic_callbacks_; }

private:
    explicit DeviceRules(const DeviceClass &device_class);

    const FunctionInfo *find_any(std::initializer_list<std::string> names) const;
    Setter make_setter(const FunctionInfo &function) const;
    std::optional<PeriodicCallback> make_periodic_callback(const CallbackInfo &callback) const;

    std::array<const FunctionInfo *, 256> functions_{};
    std::array<Setter, 256> setters_;
    std::vector<PeriodicCallback> periodic_callbacks_;
};

// "c h h" for "option:c min:H max:H": forms that differ only in names and signs give the same text.
std::string form_types(std::string_view form);
