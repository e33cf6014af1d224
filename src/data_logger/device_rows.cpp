#include "data_logger/device_rows.h"

#include <charconv>

std::string raw_text(float value) {
    char buffer[32];
    return std::string(buffer, std::to_chars(buffer, std::end(buffer), value).ptr);
}

std::string record_text(const std::string &type_name, const Device &device, int function_id,
                        const std::vector<std::string> &texts) {
    std::string_view form = device.device_class().find_function(function_id)->response;
    std::string text;
    for (const std::string &field : texts)
        text += (text.empty() ? "" : ", ") + std::string(take_field(form).name) + "=" + field;
    return type_name + "(" + text + ")";
}

std::string numbered(const std::string &pattern, int number) {
    std::string text = pattern;
    return text.replace(text.find("{}"), 2, std::to_string(number));
}

std::vector<Subvalue> numbered_subvalues(const std::string &pattern, int count) {
    std::vector<Subvalue> subvalues;
    for (int i = 0; i < count; ++i)
        subvalues.emplace_back(numbered(pattern, i).c_str());
    return subvalues;
}

OptionSpec choice(const std::string &name, std::vector<Choice> choices, const char *preset) {
    return {name, ChoiceOption{std::move(choices), preset}};
}

OptionSpec integer(const std::string &name, int minimum, int maximum, int preset, const char *suffix) {
    return {name, IntOption{minimum, maximum, preset, suffix}};
}

OptionSpec boolean(const std::string &name, bool preset) {
    return {name, BoolOption{preset}};
}

enum { INPUT_PULL_UP, INPUT, OUTPUT_HIGH, OUTPUT_LOW };

OptionSpec pin_mode(const std::string &name) {
    return choice(
        name,
        {{"Input Pull-Up", INPUT_PULL_UP}, {"Input", INPUT}, {"Output High", OUTPUT_HIGH}, {"Output Low", OUTPUT_LOW}},
        "Input Pull-Up");
}

PinMode::PinMode(int argument)
    : direction(argument == OUTPUT_HIGH || argument == OUTPUT_LOW ? 'o' : 'i'),
      value(argument == INPUT_PULL_UP || argument == OUTPUT_HIGH) {}

bool PinMode::allows(char actual_direction, bool actual_value) const {
    return actual_direction == 'o' || (actual_direction == direction && actual_value == value);
}

OptionSpec edge_type(const std::string &name) {
    // All device kinds use these numbers.
    return choice(name, {{"Rising", 0}, {"Falling", 1}, {"Both", 2}}, "Rising");
}

OptionSpec edge_debounce(const std::string &name) {
    return integer(name, 0, 255, 100, " ms");
}

// Returns true if the device refuses to return the setting, such as the counter of an output: it can't be set either.
static bool is_kept(const Setting &setting, const Device &device, std::span<const int> arguments) {
    try {
        return setting.is_kept(device, arguments);
    } catch (const Error &error) {
        if (error.value == Error::INVALID_PARAMETER || error.value == Error::NOT_SUPPORTED)
            return true;
        throw;
    }
}

KindSpec make_kind(std::vector<ValueSpec> values, std::vector<Setting> settings) {
    KindSpec spec;
    spec.values = std::move(values);
    for (const Setting &setting : settings)
        std::ranges::copy(setting.options, std::back_inserter(spec.options));
    if (settings.empty())
        return spec;
    auto apply = [settings = std::move(settings)](const Device &device, std::span<const int> arguments, bool all) {
        for (const Setting &setting : settings) {
            const auto own = arguments.first(setting.options.size());
            if (all || !is_kept(setting, device, own))
                setting.apply(device, own);
            arguments = arguments.subspan(own.size());
        }
    };
    spec.apply = [apply](const Device &device, std::span<const int> arguments) { apply(device, arguments, true); };
    spec.restore = [apply](const Device &device, std::span<const int> arguments) { apply(device, arguments, false); };
    return spec;
}
