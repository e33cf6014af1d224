#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/monoflop_editor.h"
#include "plugin_system/parts/question.h"
#include "widgets/fixed_size_label.h"

// Access to a device whose pins can be inputs or outputs. The functions may block, except write_ends_monoflop.
struct PinDevice {
    struct Configuration {
        bool input;
        bool value; // pull-up of an input, level of an output
    };

    QString pin_label, configuration_label;
    QStringList pins;
    std::function<std::vector<bool>()> read_levels;
    // Returns the configurations of pins_per_read pins, starting with first.
    std::function<std::vector<Configuration>(int first)> read_configurations;
    int pins_per_read;
    int pins_per_table = 16;
    std::function<void(int pin, const Configuration &configuration)> write;
    MonoflopPort monoflop;
    // The editor starts with the present level of an output, not with the configured one.
    bool starts_with_level = false;
    // Returns whether write() ends a running monoflop. Old firmware ends it only in switch_output(). Called in the GUI
    // thread.
    std::function<bool()> write_ends_monoflop = [] { return true; };
    std::function<void(int pin, bool high)> switch_output = {};
};

// Shows a table of the pins and, below it, controls to configure one of them and to start its monoflop.
class PinPanel : public QObject {
public:
    PinPanel(ControlRows &panel, const PinDevice &device);

private:
    struct Pin {
        QLabel *level, *direction, *configuration;
        bool high = false;
        std::optional<PinDevice::Configuration> known = {};
        int last_save = 0; // its number; answers to earlier reads are stale
    };

    Monoflop::Channel add_to_table(QGridLayout *table, int number);
    void read_all();
    void read(int pin);
    void show(Pin &pin, const PinDevice::Configuration &configuration);
    void show_level(Pin &pin, bool high);
    void show_levels(const std::vector<bool> &levels, int save); // read after this save was written
    void edit_selected();
    void offer_values();
    void offer_monoflop();
    void save();
    std::pair<int, int> entered() const { return {direction_->currentIndex(), value_->currentIndex()}; }
    Pin &selected() { return pins_[size_t(selector_->currentIndex())]; }

    PluginBase &tab_;
    const PinDevice device_;
    std::vector<Pin> pins_;
    std::map<int, Question> questions_; // by the first pin that they read
    int saves_ = 0;                     // number of the last save
    const std::shared_ptr<std::atomic<int>> written_save_ = std::make_shared<std::atomic<int>>(0);
    std::pair<int, int> offered_; // the editor's values when it was last filled or saved
    QComboBox *selector_, *direction_, *value_;
    FixedSizeLabel *value_label_;
    Monoflop *monoflop_;
    MonoflopEditor *monoflop_editor_;
};
