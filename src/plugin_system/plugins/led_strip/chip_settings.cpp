#include "plugin_system/plugins/led_strip/chip_settings.h"

#include <QScopedValueRollback>
#include <QSignalBlocker>

#include "bindings/quorblet_led_strip_v2.h"

namespace led_strip {

namespace {

using Dev = QuorbletLEDStripV2; // both generations use the same constants

// The module can't distinguish chips of the same type: the first one is selected until the user chooses another.
const std::vector<Chip> CHIPS = {
    {.name = "WS2801", .type = Dev::CHIP_TYPE_WS2801, .channels = 3, .has_clock = true},
    {.name = "WS2811", .type = Dev::CHIP_TYPE_WS2811, .channels = 3},
    {.name = "WS2812 / SK6812 / NeoPixel RGB (GRB)", .type = Dev::CHIP_TYPE_WS2812, .channels = 3},
    {.name = "SK6812RGBW / NeoPixel RGBW (GRBW)", .type = Dev::CHIP_TYPE_WS2812, .channels = 4},
    {.name = "LPD8806", .type = Dev::CHIP_TYPE_LPD8806, .channels = 3, .has_clock = true},
    {.name = "APA102 / DotStar (bBGR)",
     .type = Dev::CHIP_TYPE_APA102,
     .channels = 4,
     .has_clock = true,
     .has_brightness = true},
};

const QStringList RGB_MAPPINGS = {"RGB", "RBG", "BRG", "BGR", "GRB", "GBR"};
const QStringList RGBW_MAPPINGS = {"RGBW", "RGWB", "RBGW", "RBWG", "RWGB", "RWBG", "GRWB", "GRBW",
                                   "GBWR", "GBRW", "GWBR", "GWRB", "BRGW", "BRWG", "BGRW", "BGWR",
                                   "BWRG", "BWGR", "WRBG", "WRGB", "WGBR", "WGRB", "WBGR", "WBRG"};

// Each letter is a digit of the value, in base 4.
int get_mapping_value(const QString &mapping) {
    int value = 0;
    for (const QChar channel : mapping)
        value = value * 4 + int(QString("RGBW").indexOf(channel));
    return value;
}

// Returns the same order with white added or removed.
QStringList get_similar_mappings(int value) {
    for (const QString &mapping : RGB_MAPPINGS) {
        if (get_mapping_value(mapping) == value)
            return {mapping + "W", "W" + mapping};
    }
    for (const QString &mapping : RGBW_MAPPINGS) {
        if (get_mapping_value(mapping) == value)
            return {QString(mapping).remove('W')};
    }
    return {};
}

void fill_mappings(QComboBox *combo, const Chip &chip) {
    const QSignalBlocker silence(combo);
    combo->clear();
    for (const QString &mapping : chip.channels == 3 || chip.has_brightness ? RGB_MAPPINGS : RGBW_MAPPINGS) {
        if (chip.has_brightness)
            combo->addItem("b" + mapping, get_mapping_value("W" + mapping));
        else
            combo->addItem(mapping, get_mapping_value(mapping));
    }
    combo->setCurrentIndex(chip.channels == 3 ? int(RGB_MAPPINGS.indexOf("BGR")) : 0);
}

} // namespace

ChipSettings::ChipSettings(PluginBase &tab, int chips)
    : QObject(&tab),
      chip_type(named(new QComboBox, "Chip Type")),
      channel_mapping(named(new QComboBox, "Channel Mapping")),
      tab_(tab) {
    for (int i = 0; i < chips; ++i)
        chip_type->addItem(CHIPS[size_t(i)].name, CHIPS[size_t(i)].type);
    fill_mappings(channel_mapping, chip());
    forbid(chip_type, this, true);
    forbid(channel_mapping, this, true);
    connect(chip_type, qOverload<int>(&QComboBox::currentIndexChanged), this, &ChipSettings::change_chip);
    connect(channel_mapping, qOverload<int>(&QComboBox::currentIndexChanged), this, &ChipSettings::write_mapping);
}

const Chip &ChipSettings::chip() const {
    return CHIPS[size_t(chip_type->currentIndex())];
}

void ChipSettings::add_chip_type(const Access<uint16_t> &access) {
    chip_setting_ = new SettingsGroup<uint16_t>(tab_, access, {});
    chip_setting_->follow([this](int type) {
        if (!writing_chip_)
            show_chip_type(type);
    });
}

void ChipSettings::add_channel_mapping(const Access<uint8_t> &access) {
    mapping_setting_ = new SettingsGroup<uint8_t>(tab_, access, {});
    mapping_setting_->follow([this](int mapping) {
        if (!chip_known_)
            return;
        forbid(channel_mapping, this, false);
        select_mapping(mapping);
    });
}

void ChipSettings::show_chip_type(int type) {
    chip_known_ = true;
    forbid(chip_type, this, false);
    if (const int index = chip_type->findData(type); index >= 0 && chip().type != type) {
        const QScopedValueRollback showing(showing_chip_, true);
        chip_type->setCurrentIndex(index);
    }
    if (mapping_setting_)
        mapping_setting_->read_regularly();
}

void ChipSettings::change_chip() {
    if (chip_setting_) {
        const QScopedValueRollback writing(writing_chip_, true);
        chip_setting_->edit([this](uint16_t &type) { type = checked<uint16_t>(chip().type); });
    }
    const int mapping = channel_mapping->currentData().toInt();
    fill_mappings(channel_mapping, chip());
    on_chip_changed();
    select_mapping(mapping);
}

void ChipSettings::select_mapping(int mapping) {
    int index = channel_mapping->findData(mapping);
    for (const QString &similar : get_similar_mappings(mapping)) {
        if (index < 0)
            index = channel_mapping->findData(get_mapping_value(similar));
    }
    if (index >= 0)
        channel_mapping->setCurrentIndex(index);
    // The module may have an order that the chip doesn't support.
    if (mapping_setting_ && mapping_setting_->values() != channel_mapping->currentData().toInt())
        write_mapping();
}

void ChipSettings::write_mapping() {
    // If the chip was read from the module, its mapping will be read, too. The one shown before isn't the module's.
    if (mapping_setting_ && !showing_chip_)
        mapping_setting_->edit(
            [this](uint8_t &mapping) { mapping = checked<uint8_t>(channel_mapping->currentData().toInt()); });
}

} // namespace led_strip
