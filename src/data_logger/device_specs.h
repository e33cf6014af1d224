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

// What can be logged of each device kind, and which of its settings the logger applies. The names are keys in
// configuration files and texts in CSV files.

struct Subvalue {
    Subvalue(const char *name, const char *unit = "") : name(name), unit(unit) {}

    std::string name, unit;
};

// What a getter returned, as texts: one for each subvalue, or just one. Most getters give one part without key; some
// give one for each station that the device hears.
struct ReadingPart {
    std::string key;
    std::vector<std::string> texts;
};
using Reading = std::vector<ReadingPart>;

struct ValueSpec {
    std::string name;
    std::function<Reading(const Device &)> read; // throws what the device call throws
    std::string unit;                            // of a value without subvalues
    std::vector<Subvalue> subvalues;
    std::function<void(const Device &)> listen; // if there is one: called once, before the value is first sampled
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
    std::vector<OptionSpec> options;

    // Missing without options. Both take one argument for each option.
    std::function<void(const Device &, std::span<const int> arguments)> apply;
    // Asks the device about each setting, and applies only those that it has lost: a counter that is set up starts at
    // 0.
    std::function<void(const Device &, std::span<const int> arguments)> restore;

    const ValueSpec *find_value(const std::string &name) const;
};

// By display name.
const std::map<std::string, KindSpec> &device_specs();
