#pragma once

#include <functional>
#include <tuple>
#include <type_traits>

// How a device tells values and takes them: as a record, or as a lone number. Both may block.
template <class Record> struct Access {
    std::function<Record()> read;
    std::function<void(const Record &)> write;
};

// A LED that is switched by two functions.
template <class Device> Access<bool> led_access(const Device &device) {
    return {[=] { return device.is_led_on(); }, [=](bool on) { on ? device.led_on() : device.led_off(); }};
}

// By a getter and the setter that takes the same values in the same order, both after the same arguments (a channel,
// for example).
template <class Device, class Getter, class Class, class... Parameters, class... Arguments>
auto access(const Device &device, Getter get, void (Class::*set)(Parameters...) const, Arguments... arguments) {
    using Record = std::decay_t<std::invoke_result_t<Getter, const Device &, Arguments...>>;
    Access<Record> result;
    result.read = [=] { return std::invoke(get, device, arguments...); };
    result.write = [=](const Record &record) {
        if constexpr (requires { record.as_tuple(); })
            std::apply([&](const auto &...values) { std::invoke(set, device, arguments..., values...); },
                       record.as_tuple());
        else
            std::invoke(set, device, arguments..., record);
    };
    return result;
}
