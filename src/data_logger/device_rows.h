#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <iterator>
#include <tuple>

#include "bindings/ip_connection.h"
#include "core/numbers.h"
#include "data_logger/device_specs.h"

// The language in which the files device_specs_*.cpp describe device kinds. Each row names the device call itself, so
// that the compiler checks it:
//
//     kind<QuorbletLoadCell>({value("Weight", &QuorbletLoadCell::get_weight, "gram")},
//                            {integer("Moving Average Length", 1, 40, 4),
//                             choice("Rate", {{"10Hz", QuorbletLoadCell::RATE_10HZ}, ...}, "10Hz"), ...},
//                            &QuorbletLoadCell::set_moving_average, &QuorbletLoadCell::set_configuration)
//
// A getter is a member function or a lambda that takes the device.

// The texts of results

template <class T>
concept Sequence = requires(T sequence) {
    sequence.begin();
    sequence.size();
}
&&!std::convertible_to<T, std::string>;

std::string raw_text(float value); // the shortest text that reads back as the same value

template <class T> std::string raw_text(const T &value) {
    if constexpr (std::same_as<T, bool>) {
        return value ? "True" : "False";
    } else if constexpr (std::same_as<T, char>) {
        return std::string(1, value);
    } else if constexpr (std::integral<T>) {
        return std::to_string(value);
    } else if constexpr (Sequence<T>) {
        std::string text;
        for (typename T::value_type element : value)
            text += (text.empty() ? "" : ", ") + raw_text(element);
        return "[" + text + "]";
    } else {
        return value;
    }
}

// One text for each field of a record or element of a list.
template <class T> std::vector<std::string> raw_texts(const T &result) {
    if constexpr (Record<T>) {
        return std::apply([](const auto &...fields) { return std::vector{raw_text(fields)...}; }, result.as_tuple());
    } else {
        static_assert(Sequence<T>, "Only records and lists have subvalues");
        std::vector<std::string> texts;
        for (typename T::value_type element : result)
            texts.push_back(raw_text(element));
        return texts;
    }
}

// "RemoteStatusA(house_code=1, receiver_code=2)", for a record that is logged as one value. The names of its fields are
// those of the function's response.
std::string record_text(const std::string &type_name, const Device &device, int function_id,
                        const std::vector<std::string> &texts);

// Bit 0 comes first.
std::vector<int> bits(unsigned value, int count);

// Values

// Rows that fit each kind whose class is D or comes from it.
template <class D> struct Values {
    std::vector<ValueSpec> specs;

    template <std::derived_from<D> Kind>
    requires(!std::same_as<Kind, D>) operator Values<Kind>() const { return {specs}; }
};

template <class Getter> struct DeviceOf : DeviceOf<decltype(&Getter::operator())> {};
template <class Result, class D> struct DeviceOf<Result (D::*)() const> { using type = D; };
template <class Result, class Lambda, class D> struct DeviceOf<Result (Lambda::*)(const D &) const> { using type = D; };
template <class Result, class Lambda, class D> struct DeviceOf<Result (Lambda::*)(const D &, int) const> {
    using type = D;
};

template <class Getter> auto value(const std::string &name, Getter getter, const char *unit = "") {
    using D = typename DeviceOf<Getter>::type;
    auto read = [getter](const Device &device) -> Reading {
        return {{"", {raw_text(std::invoke(getter, static_cast<const D &>(device)))}}};
    };
    return Values<D>{{ValueSpec{name, read, unit}}};
}

// The unit is for the subvalues that have none of their own. A getter that returns a Reading gives its own keys.
template <class Getter>
auto value(const std::string &name, Getter getter, std::vector<Subvalue> subvalues, const char *unit = "") {
    using D = typename DeviceOf<Getter>::type;
    auto read = [getter](const Device &device) -> Reading {
        auto result = std::invoke(getter, static_cast<const D &>(device));
        if constexpr (std::same_as<decltype(result), Reading>)
            return result;
        else
            return {{"", raw_texts(result)}};
    };
    for (Subvalue &subvalue : subvalues) {
        if (subvalue.unit.empty())
            subvalue.unit = unit;
    }
    return Values<D>{{ValueSpec{name, read, "", std::move(subvalues)}}};
}

// "Pin {}" -> "Pin 3"
std::string numbered(const std::string &pattern, int number);
std::vector<Subvalue> numbered_subvalues(const std::string &pattern, int count);

// One value for each channel, counted from 0. The getter is a lambda that takes the device and the channel; a unit or
// subvalues may follow, as for value().
template <class Getter, class... Rest>
auto series(const std::string &pattern, int count, Getter getter, const Rest &...rest) {
    using D = typename DeviceOf<Getter>::type;
    Values<D> values;
    for (int i = 0; i < count; ++i) {
        auto get = [getter, i](const D &device) { return getter(device, i); };
        values.specs.push_back(value(numbered(pattern, i), get, rest...).specs.front());
    }
    return values;
}

template <class D> auto chip_temperature(const char *unit) {
    return value("Chip Temperature", &D::get_chip_temperature, unit);
}

// Options

using Options = std::vector<OptionSpec>;

Options choice(const std::string &name, std::vector<Choice> choices, const char *preset);
Options integer(const std::string &name, int minimum, int maximum, int preset, const char *suffix = "");
Options boolean(const std::string &name, bool preset);

// How a pin of the I/O kinds is used.
Options pin_mode(const std::string &name);
struct PinMode {
    explicit PinMode(int argument); // of the option

    char direction;
    bool value;
};

// Settings of an edge counter.
Options edge_count(const std::string &type_name, const std::string &debounce_name);

// Kinds

// Calls a setter with the next arguments, as many as it takes.
template <class D, class... Parameters>
void apply_setter(const D &device, void (D::*setter)(Parameters...) const, std::span<const int> &arguments) {
    if (arguments.size() < sizeof...(Parameters))
        throw std::logic_error("There are fewer options than the setters take");
    [[maybe_unused]] auto next = arguments.begin();
    std::tuple<std::decay_t<Parameters>...> values{checked<std::decay_t<Parameters>>(*next++)...};
    arguments = arguments.subspan(sizeof...(Parameters));
    std::apply([&](const auto &...values) { (device.*setter)(values...); }, values);
}

// A lambda gets all arguments.
template <class D, std::invocable<const D &, std::span<const int>> Setter>
void apply_setter(const D &device, const Setter &setter, std::span<const int> &arguments) {
    setter(device, arguments);
    arguments = {};
}

// The setters take the options in their order, or there is one lambda.
template <class D, class... Setters>
KindSpec kind(std::initializer_list<Values<D>> values, std::initializer_list<Options> options = {},
              Setters... setters) {
    KindSpec spec;
    spec.name = D::DEVICE_DISPLAY_NAME;
    spec.identifier = D::DEVICE_IDENTIFIER;
    spec.create = [](const std::string &uid, IPConnection &connection) {
        return std::make_shared<const D>(uid, connection);
    };
    for (const auto &rows : values)
        std::ranges::copy(rows.specs, std::back_inserter(spec.values));
    for (const auto &rows : options)
        std::ranges::copy(rows, std::back_inserter(spec.options));
    if constexpr (sizeof...(Setters) > 0) {
        spec.apply = [setters...](const Device &device, std::span<const int> arguments) {
            (apply_setter(static_cast<const D &>(device), setters, arguments), ...);
            if (!arguments.empty())
                throw std::logic_error("There are more options than the setters take");
        };
    }
    return spec;
}
