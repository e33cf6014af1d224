#pragma once

#include <functional>
#include <map>
#include <optional>
#include <vector>

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/monoflop_editor.h"
#include "plugin_system/parts/question.h"
#include "widgets/fixed_size_label.h"

// A device whose pins are inputs or outputs. Its calls run in the background.
struct PinDevice {
    struct Configuration {
        bool input;
        bool value; // pull-up of an input, level of an output
    };

    QString pin_label, configuration_label;
    QStringList pins;
    std::function<std::vector<bool>()> read_levels;
    // Of as many pins as the device tells at once, from this one on.
    std::function<std::vector<Configuration>(int first)> read_configurations;
    int pins_per_read;
    int pins_per_table = 16;
    std::function<void(int pin, const Configuration &configuration)> write;
    MonoflopPort monoflop;
    // The editor starts with the level that an output has at present, not with the one that it was configured with.
    bool starts_with_level = false;
    // Old firmware goes on with a running monoflop after its pin was configured, but ends it when the output is
    // switched. Asked in the GUI thread.
    std::function<bool()> write_ends_monoflop = [] { return true; };
    std::function<void(int pin, bool high)> switch_output = {};
};

// A table of the pins, and below it what configures one of them and starts its monoflop.
class PinPanel : public QObject {
public:
    PinPanel(ControlRows &panel, const PinDevice &device);

private:
    struct Pin {
        QLabel *level, *direction, *configuration;
        bool high = false;
        std::optional<PinDevice::Configuration> known = {};
        int last_save = 0; // answers to what was asked before it are out of date
    };

    Monoflop::Channel add_to_table(QGridLayout *table, int number);
    void read_all();
    void read(int pin);
    void show(Pin &pin, const PinDevice::Configuration &configuration);
    void show_level(Pin &pin, bool high);
    void show_levels(const std::vector<bool> &levels);
    void edit_selected();
    void offer_values();
    void offer_monoflop();
    void save();
    std::pair<int, int> entered() const { return {direction_->currentIndex(), value_->currentIndex()}; }
    Pin &selected() { return pins_[size_t(selector_->currentIndex())]; }

    PluginBase &tab_;
    const PinDevice device_;
    std::vector<Pin> pins_;
    std::map<int, Question> questions_; // by the first pin that the answer tells of
    int saves_ = 0;
    std::pair<int, int> offered_; // what the editor was filled with, or has saved
    QComboBox *selector_, *direction_, *value_;
    FixedSizeLabel *value_label_;
    Monoflop *monoflop_;
    MonoflopEditor *monoflop_editor_;
};
