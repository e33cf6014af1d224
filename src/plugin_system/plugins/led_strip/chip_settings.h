#pragma once

#include "plugin_system/parts/settings.h"

namespace led_strip {

struct Chip {
    QString name;
    int type;
    int channels;
    bool has_clock = false;
    bool has_brightness = false; // instead of white
};

// Settings for the chip that drives the LEDs, and for the order in which it takes their channels. The available orders
// depend on the chip. The caller places the controls.
class ChipSettings : public QObject {
public:
    ChipSettings(PluginBase &tab, int chips); // chips: number known to the firmware

    QComboBox *const chip_type, *const channel_mapping; // disabled until they are read
    const Chip &chip() const;

    // The settings are read in the order of these calls.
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
    bool showing_chip_ = false; // the selection changes because of an answer
    bool writing_chip_ = false;
};

} // namespace led_strip
