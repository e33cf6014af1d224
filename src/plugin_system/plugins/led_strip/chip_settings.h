#pragma once

#include "plugin_system/parts/settings.h"

namespace led_strip {

struct Chip {
    QString name;
    int type;
    int channels;
    bool has_clock = false;
    bool has_brightness = false; // in place of white
};

// The chip that drives the LEDs, and the order in which it takes their channels. Each chip has orders of its own, so
// the choice among them changes with it. The caller places the controls.
class ChipSettings : public QObject {
public:
    ChipSettings(PluginBase &tab, int chips); // how many are known to the module

    QComboBox *const chip_type, *const channel_mapping; // can't be used before the module has told them
    const Chip &chip() const;

    // The module is asked in the order in which these are added.
    void add_chip_type(const Access<uint16_t> &access);
    void add_channel_mapping(const Access<uint8_t> &access);

    std::function<void()> on_chip_changed = [] {};

private:
    void show_chip_type(int type);
    void change_chip();
    void select_mapping(int mapping);
    void write_mapping();

    PluginBase &tab_;
    SettingsGroup<uint16_t> *chip_setting_ = nullptr;
    SettingsGroup<uint8_t> *mapping_setting_ = nullptr;
    bool chip_known_ = false;
    bool showing_chip_ = false; // that the module has told
    bool writing_chip_ = false;
};

} // namespace led_strip
