#pragma once

#include <functional>
#include <tuple>
#include <type_traits>

// Reads and writes a value of a device: a record or a single number. Both functions may block.
template <class Record> struct Access {
    std::function<Record()> read;
    std::function<void(const Record &)> write;
};

template <class Device> Access<bool> led_access(const Device &device) {
    return {[=] { return device.is_led_on(); }, [=](bool on) { on ? device.led_on() : device.led_off(); }};
}

// Combines a getter and the setter for the same values in the same order. Other arguments, e.g. a channel, come first.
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
