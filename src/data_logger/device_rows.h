#pragma once

#include <algorithm>
#include <array>
#include <concepts>
#include <iterator>
#include <tuple>

#include "bindings/ip_connection.h"
#include "core/bits.h"
#include "core/latin1.h"
#include "data_logger/device_specs.h"

// Functions with which the files device_specs_*.cpp describe device kinds. Rows refer directly to the functions of the
// device class, so that the compiler checks them:
//
//     kind<QuorbletLoadCell>({value("Weight", &QuorbletLoadCell::get_weight, "gram")},
//                            {setting(&QuorbletLoadCell::set_moving_average, &QuorbletLoadCell::get_moving_average,
//                                     integer("Moving Average Length", 1, 40, 4)),
//                             setting(&QuorbletLoadCell::set_configuration, &QuorbletLoadCell::get_configuration,
//                                     choice("Rate", {{"10Hz", QuorbletLoadCell::RATE_10HZ}, ...}, "10Hz"),
//                                     choice("Gain", ...))})
//
// A getter or setter is a member function, or a function or lambda that takes the device as its first argument.

// Formatting of results

template <class T>
concept Sequence = requires(T sequence) {
    sequence.begin();
    sequence.size();
} && !std::convertible_to<T, std::string>;

std::string raw_text(float value); // the shortest text that reads back as the same value

template <class T> std::string raw_text(const T &value) {
    if constexpr (std::same_as<T, bool>) {
        return value ? "True" : "False";
    } else if constexpr (std::same_as<T, char>) {
        return from_latin1(std::string(1, value)).toStdString();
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

// Returns a text for each field of a record or element of a list.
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

// Formats a record that is logged as one value: "RemoteStatusA(house_code=1, receiver_code=2)". The field names are
// those of the function's response.
std::string record_text(const std::string &type_name, const Device &device, int function_id,
                        const std::vector<std::string> &texts);

// Values or settings that only kinds of class D can have.
template <class D, class Row> struct Rows {
    std::vector<Row> rows;

    Rows operator+(const Rows &more) const {
        Rows all = *this;
        std::ranges::copy(more.rows, std::back_inserter(all.rows));
        return all;
    }
};

// Device class of a getter or setter, and the types of its other parameters.
template <class Function> struct Call : Call<decltype(&Function::operator())> {};
template <class Result, class D, class... Parameters> struct Call<Result (D::*)(Parameters...) const> {
    using Class = D;
    using Arguments = std::tuple<std::decay_t<Parameters>...>;
};
template <class Result, class Lambda, std::derived_from<Device> D, class... Parameters>
struct Call<Result (Lambda::*)(const D &, Parameters...) const> {
    using Class = D;
    using Arguments = std::tuple<std::decay_t<Parameters>...>;
};
template <class Result, class D, class... Parameters> struct Call<Result (*)(const D &, Parameters...)> {
    using Class = D;
    using Arguments = std::tuple<std::decay_t<Parameters>...>;
};

// "Pin {}" -> "Pin 3"
std::string numbered(const std::string &pattern, int number);

// Values

template <class D> using Values = Rows<D, ValueSpec>;

template <class Getter> auto value(const std::string &name, Getter getter, const char *unit = "") {
    using D = typename Call<Getter>::Class;
    auto read = [getter](const Device &device) -> Reading {
        return {{"", {raw_text(std::invoke(getter, static_cast<const D &>(device)))}}};
    };
    return Values<D>{{ValueSpec{name, read, unit}}};
}

// unit applies to subvalues without a unit of their own. A getter may also return a Reading, with its own keys.
template <class Getter>
auto value(const std::string &name, Getter getter, std::vector<Subvalue> subvalues, const char *unit = "") {
    using D = typename Call<Getter>::Class;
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

std::vector<Subvalue> numbered_subvalues(const std::string &pattern, int count);

// Creates a value for each channel, counted from 0. The getter takes the channel, or is a lambda that takes the device
// and the channel. As for value(), a unit or subvalues may follow.
template <class Getter, class... Rest>
auto value_series(const std::string &pattern, int count, Getter getter, const Rest &...rest) {
    using D = typename Call<Getter>::Class;
    Values<D> values;
    for (int i = 0; i < count; ++i) {
        auto get = [getter, i](const D &device) { return std::invoke(getter, device, i); };
        values = values + value(numbered(pattern, i), get, rest...);
    }
    return values;
}

// Becomes a row only for kinds that measure their chip temperature, so that two generations can share their rows.
struct ChipTemperature {
    const char *unit;

    template <class D> operator Values<D>() const {
        if constexpr (requires(const D &device) { device.get_chip_temperature(); }) {
            auto get = [](const D &device) { return device.get_chip_temperature(); };
            return value("Chip Temperature", get, unit);
        } else {
            return {};
        }
    }
};
inline ChipTemperature chip_temperature(const char *unit = "°C") {
    return {unit};
}

// Settings

OptionSpec choice(const std::string &name, std::vector<Choice> choices, const char *preset);
OptionSpec integer(const std::string &name, int minimum, int maximum, int preset, const char *suffix = "");
OptionSpec boolean(const std::string &name, bool preset);

// Mode of a pin of the I/O kinds.
OptionSpec pin_mode(const std::string &name);
struct PinMode {
    explicit PinMode(int argument); // Choice::argument

    // Returns whether the pin may keep its actual state. All pins are inputs after a restart, so an output has been
    // switched by a user or program since then, and is left alone.
    bool allows(char actual_direction, bool actual_value) const;

    char direction;
    bool value;
};

// Getter for what is off after a restart, such as a light: if it is on, it was switched on since then, and stays on.
template <class D> auto is_on_or_unwanted(bool (D::*getter)() const) {
    return [getter](const D &device, bool wanted) { return !wanted || (device.*getter)(); };
}

// Edges that an edge counter counts, and its debounce time.
OptionSpec edge_type(const std::string &name);
OptionSpec edge_debounce(const std::string &name);

// A setter call whose arguments are the values of options.
struct Setting {
    std::vector<OptionSpec> options;
    std::function<void(const Device &, std::span<const int> arguments)> apply;
    std::function<bool(const Device &, std::span<const int> arguments)> is_kept; // asks the device
};
template <class D> using Settings = Rows<D, Setting>;

template <class Function, class D, class... Arguments>
auto call(const Function &function, const D &device, std::span<const int> arguments, std::tuple<Arguments...> *) {
    [[maybe_unused]] auto next = arguments.begin();
    std::tuple<const D &, Arguments...> all{device, Arguments(*next++)...};
    return std::apply(function, all);
}

// Calls function with as many of the arguments as it takes.
template <class Function> auto call(const Function &function, const Device &device, std::span<const int> arguments) {
    using Types = Call<Function>;
    typename Types::Arguments *types = nullptr;
    return call(function, static_cast<const typename Types::Class &>(device), arguments, types);
}

// Converts the result of a getter to the arguments of the corresponding setter.
template <class T> std::vector<int64_t> to_arguments(const T &result) {
    if constexpr (Record<T>)
        return std::apply([](const auto &...fields) { return std::vector{int64_t(fields)...}; }, result.as_tuple());
    else if constexpr (Sequence<T>)
        return {result.begin(), result.end()};
    else
        return {int64_t(result)};
}

template <class Setter, class Getter>
bool is_kept(const Getter &getter, const Device &device, std::span<const int> arguments) {
    constexpr size_t COUNT = std::tuple_size_v<typename Call<Getter>::Arguments>;
    if constexpr (COUNT == std::tuple_size_v<typename Call<Setter>::Arguments>)
        return call(getter, device, arguments);
    else
        return std::ranges::equal(to_arguments(call(getter, device, arguments)), arguments.subspan(COUNT));
}

// The setter takes one argument per option. The getter either returns these values, or takes them and returns whether
// the device may stay as it is.
template <class Setter, class Getter, std::same_as<OptionSpec>... Options>
auto setting(Setter setter, Getter getter, const Options &...options) {
    static_assert(std::tuple_size_v<typename Call<Setter>::Arguments> == sizeof...(options));
    auto apply = [setter](const Device &device, std::span<const int> arguments) { call(setter, device, arguments); };
    auto is_kept = [getter](const Device &device, std::span<const int> arguments) {
        return ::is_kept<Setter>(getter, device, arguments);
    };
    return Settings<typename Call<Setter>::Class>{{Setting{{options...}, apply, is_kept}}};
}

// Creates a setting per channel, counted from 0. Setter and getter take the channel first. Option names are patterns.
template <class Setter, class Getter, std::same_as<OptionSpec>... Options>
auto setting_series(int count, Setter setter, Getter getter, const Options &...options) {
    static_assert(std::tuple_size_v<typename Call<Setter>::Arguments> == 1 + sizeof...(options));
    Settings<typename Call<Setter>::Class> settings;
    for (int i = 0; i < count; ++i) {
        auto with_channel = [i](std::span<const int> arguments) {
            std::vector<int> all{i};
            all.insert(all.end(), arguments.begin(), arguments.end());
            return all;
        };
        auto apply = [setter, with_channel](const Device &device, std::span<const int> arguments) {
            call(setter, device, with_channel(arguments));
        };
        auto is_kept = [getter, with_channel](const Device &device, std::span<const int> arguments) {
            return ::is_kept<Setter>(getter, device, with_channel(arguments));
        };
        Setting setting{{options...}, apply, is_kept};
        for (OptionSpec &option : setting.options)
            option.name = numbered(option.name, i);
        settings.rows.push_back(std::move(setting));
    }
    return settings;
}

// Kinds

KindSpec make_kind(std::vector<ValueSpec> values, std::vector<Setting> settings);

template <class D>
KindSpec kind(std::initializer_list<Values<D>> values, std::initializer_list<Settings<D>> settings = {}) {
    Values<D> all_values;
    for (const auto &rows : values)
        all_values = all_values + rows;
    Settings<D> all_settings;
    for (const auto &rows : settings)
        all_settings = all_settings + rows;
    KindSpec spec = make_kind(std::move(all_values.rows), std::move(all_settings.rows));
    spec.name = D::DEVICE_DISPLAY_NAME;
    spec.identifier = D::DEVICE_IDENTIFIER;
    spec.create = [](const std::string &uid, IPConnection &connection) {
        return std::make_shared<const D>(uid, connection);
    };
    return spec;
}
