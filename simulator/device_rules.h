#pragma once

#include "bindings/device_class.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

// Behaviour of a device kind, derived from the names and payload forms in its function tables.
class DeviceRules {
public:
    // A function without an answer that changes the answer of a getter.
    struct Setter {
        const FunctionInfo *getter = nullptr;
        // The value that enable_x, disable_x, x_on and x_off store.
        std::optional<bool> state;
        // The arguments are those of the getter and then its results, so the bytes can be copied without parsing them.
        bool exact = false;
    };

    // A callback that is sent periodically, as configured by clients.
    struct PeriodicCallback {
        const CallbackInfo *callback;
        // Returns the values. Null if the file of this kind has to provide them.
        const FunctionInfo *getter = nullptr;
        // Returns the period, or a configuration with a period and possibly a threshold.
        const FunctionInfo *configuration = nullptr;
        // First-generation modules have a separate callback for reached thresholds.
        const FunctionInfo *threshold = nullptr, *debounce = nullptr;
    };

    // Returns the rules of a kind, which are derived only once.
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

// Returns the types in a form, without names and signs: "c h h" for "option:c min:H max:H".
std::string form_types(std::string_view form);
