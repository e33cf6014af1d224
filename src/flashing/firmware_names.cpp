#include "flashing/firmware_names.h"

#include <utility>

#include <QRegularExpression>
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

// Patterns for abbreviations in names. Only the first that matches counts.
const char *const ABBREVIATIONS[] = {"^lcd_",     "^io",  "_ir$",      "_ir_",  "_us$",   "_us_",  "^led_",
                                     "^oled_",    "^uv_", "^rgb_led_", "^rgb_", "^midi_", "^co2_", "^hat_",
                                     "^xmc1400_", "_dc$", "_ptc$",     "^imu_", "^evse_", "_ac_"};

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

    for (const QString pattern : ABBREVIATIONS) {
        if (!name.contains(QRegularExpression(pattern)))
            continue;
        if (name.startsWith("lcd_20x4_"))
            name.replace("_v11", "_1.1").replace("_v12", "_1.2");
        const QString abbreviation = QString(pattern).remove('^').remove('$');
        name.replace(abbreviation, abbreviation.toUpper());
        break;
    }
    return in_words(name)
        .replace("IO", "IO-")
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
