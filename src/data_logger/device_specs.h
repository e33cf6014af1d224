#pragma once

#include <functional>
#include <map>
#include <memory>
#include <span>
#include <string>
#include <variant>
#include <vector>

class Device;
class IPConnection;

// Values that can be logged for each device kind, and settings that the logger applies. Their names are keys in
// configuration files, and texts in CSV files.

struct Subvalue {
    Subvalue(const char *name, const char *unit = "") : name(name), unit(unit) {}

    std::string name, unit;
};

// Part of a getter's result, as texts: one for each subvalue, or a single one. Most getters return one part without a
// key, some return one for each station that the device receives.
struct ReadingPart {
    std::string key;
    std::vector<std::string> texts;
};
using Reading = std::vector<ReadingPart>;

struct ValueSpec {
    std::string name;
    std::function<Reading(const Device &)> read; // may throw; the error is logged instead
    std::string unit;                            // of a value without subvalues
    std::vector<Subvalue> subvalues;
    std::function<void(const Device &)> listen; // optional; called once, before the first sample
};

struct Choice {
    std::string label;
    int argument; // of the setter
};
struct ChoiceOption {
    std::vector<Choice> choices;
    std::string preset;

    const Choice *find(const std::string &label) const;
};
struct IntOption {
    int minimum, maximum, preset;
    std::string suffix;
};
struct BoolOption {
    bool preset;
};
struct OptionSpec {
    std::string name;
    std::variant<ChoiceOption, IntOption, BoolOption> type;
};

struct KindSpec {
    std::string name; // the display name
    int identifier;
    std::function<std::shared_ptr<const Device>(const std::string &uid, IPConnection &connection)> create;
    std::vector<ValueSpec> values;
    std::vector<OptionSpec> options; // all are required, so a new one invalidates saved configurations

    // Both take one argument per option. They are empty for kinds without options.
    std::function<void(const Device &, std::span<const int> arguments)> apply;
    // Applies only those settings that the device has lost, since a counter starts at 0 whenever it is configured.
    std::function<void(const Device &, std::span<const int> arguments)> restore;

    const ValueSpec *find_value(const std::string &name) const;
};

// Returns all device kinds by display name.
const std::map<std::string, KindSpec> &device_specs();
