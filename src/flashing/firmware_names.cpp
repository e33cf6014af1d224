#include "flashing/firmware_names.h"

#include <utility>

#include <QStringList>

namespace {

// Replaces the suffix of the second or third generation: "_v2" with "_2.0", "_v3" with "_3.0".
QString with_generation(QString name) {
    for (const auto &[mark, generation] : {std::pair("_v2", "_2.0"), {"_v3", "_3.0"}}) {
        if (name.endsWith(mark))
            return name.replace(mark, generation);
    }
    return name;
}

QString in_words(const QString &name) {
    QStringList words = name.split('_');
    for (QString &word : words)
        word = word.left(1).toUpper() + word.mid(1);
    return words.join(' ');
}

// In names that match, all occurrences of the abbreviation are written in capitals.
struct Abbreviation {
    bool (*matches)(const QString &name, const QString &text);
    const char *text;
    const char *written;
};

bool starts(const QString &name, const QString &text) {
    return name.startsWith(text);
}
bool ends(const QString &name, const QString &text) {
    return name.endsWith(text);
}
bool contains(const QString &name, const QString &text) {
    return name.contains(text);
}

// Only the first that matches counts.
const Abbreviation ABBREVIATIONS[] = {
    {starts, "lcd_", "LCD_"},
    {starts, "io", "IO-"},
    {ends, "_ir", "_IR"},
    {contains, "_ir_", "_IR_"},
    {ends, "_us", "_US"},
    {contains, "_us_", "_US_"},
    {starts, "led_", "LED_"},
    {starts, "oled_", "OLED_"},
    {starts, "uv_", "UV_"},
    {starts, "rgb_led_", "RGB_LED_"},
    {starts, "rgb_", "RGB_"},
    {starts, "midi_", "MIDI_"},
    {starts, "co2_", "CO2_"},
    {starts, "hat_", "HAT_"},
    {starts, "xmc1400_", "XMC1400_"},
    {ends, "_dc", "_DC"},
    {ends, "_ptc", "_PTC"},
    {starts, "imu_", "IMU_"},
    {starts, "evse_", "EVSE_"},
    {contains, "_ac_", "_AC_"},
};

} // namespace

QString get_quorb_firmware_name(const QString &url_part) {
    QString name = with_generation(url_part);
    if (name == "dc" || name == "imu" || name == "imu_2.0")
        return in_words(name.toUpper());
    for (const QString prefix : {"zeph_", "zeph2_"}) {
        if (name.startsWith(prefix))
            name.replace(prefix, prefix.toUpper());
    }
    return in_words(name);
}

QString get_quorblet_plugin_name(const QString &url_part) {
    static const QStringList IN_CAPITALS{"gps",   "gps_2.0", "ptc",    "ptc_2.0", "rs232",   "rs232_2.0",
                                         "rs485", "co2",     "can",    "can_2.0", "rgb_led", "dmx",
                                         "nfc",   "hat",     "dc_2.0", "evse"};
    QString name = with_generation(url_part);
    if (IN_CAPITALS.contains(name))
        return in_words(name.toUpper());

    for (const Abbreviation &abbreviation : ABBREVIATIONS) {
        if (!abbreviation.matches(name, abbreviation.text))
            continue;
        if (name.startsWith("lcd_20x4_"))
            name.replace("_v11", "_1.1").replace("_v12", "_1.2");
        name.replace(abbreviation.text, abbreviation.written);
        break;
    }
    return in_words(name)
        .replace("Voltage Current", "Voltage/Current")
        .replace("Nfc Rfid", "NFC/RFID")
        .replace("0 20ma", "0-20mA")
        .replace("Real Time", "Real-Time")
        .replace("E Paper", "E-Paper");
}

QString get_extension_firmware_name(const QString &url_part) {
    const QString name = with_generation(url_part);
    return in_words(name == "wifi_2.0" ? name.toUpper() : name);
}
