#include "bindings/device_class.h"

#include <algorithm>

template <class Items, class Key, class Value> static auto find(const Items &items, Key key, const Value &value) {
    auto found = std::ranges::find(items, value, key);
    return found == items.end() ? nullptr : &*found;
}

const FunctionInfo *DeviceClass::find_function(int id) const {
    const FunctionInfo *own = find(functions, &FunctionInfo::id, id);
    return own ? own : find(common_functions, &FunctionInfo::id, id);
}

const FunctionInfo *DeviceClass::find_function(std::string_view name) const {
    const FunctionInfo *own = find(functions, &FunctionInfo::name, name);
    return own ? own : find(common_functions, &FunctionInfo::name, name);
}

const CallbackInfo *DeviceClass::find_callback(int id) const {
    return find(callbacks, &CallbackInfo::id, id);
}

const HighLevelCallbackInfo *DeviceClass::find_high_level_callback(int id) const {
    return find(high_level_callbacks, &HighLevelCallbackInfo::id, id);
}

const DeviceClass *find_device_class(int identifier) {
    auto classes = device_classes();
    auto found = std::ranges::find(classes, identifier, &DeviceClass::identifier);
    return found == classes.end() ? nullptr : *found;
}

std::string get_device_display_name(int device_identifier) {
    const DeviceClass *device_class = device_identifier < 0 ? nullptr : find_device_class(device_identifier);
    if (!device_class)
        return "Unknown Device [" + std::to_string(device_identifier) + "]";
    return std::string(device_class->display_name);
}
