#include "core/imu_calibration_text.h"

#include <algorithm>
#include <stdexcept>

#include <QStringList>

#include "core/resources.h"

namespace {

constexpr int AXES = 3;

bool is_gain(int type) {
    return type == 0 || type == 2 || type == 4;
}

int field_count(int type) {
    return type == 5 ? 8 : AXES;
}

std::int16_t number(const QString &text) {
    bool ok = false;
    const std::int16_t value = text.trimmed().toShort(&ok, 10);
    if (!ok)
        throw std::invalid_argument('"' + text.trimmed().toStdString() +
                                    "\" is not a whole number from -32768 to 32767");
    return value;
}

ImuCalibration parse_record(int type, const QStringList &fields) {
    if (fields.size() < field_count(type))
        throw std::invalid_argument("Calibration " + std::to_string(type) + " has too few values");

    ImuCalibration record{type, {}};
    for (int i = 0; i < field_count(type); ++i) {
        if (!is_gain(type)) {
            record.values[i] = number(fields[i]);
            continue;
        }
        const QStringList gain = fields[i].split('/');
        if (gain.size() != 2)
            throw std::invalid_argument('"' + fields[i].trimmed().toStdString() + "\" is not of the form \"mul/div\"");
        record.values[i] = number(gain[0]);
        record.values[AXES + i] = number(gain[1]);
        if (record.values[AXES + i] == 0)
            throw std::invalid_argument('"' + fields[i].trimmed().toStdString() + "\" divides by zero");
    }
    return record;
}

} // namespace

std::vector<ImuCalibration> parse_imu_calibration(const QString &text) {
    std::vector<ImuCalibration> records;
    for (const QString &line : text.split('\n')) {
        const QStringList parts = line.split(':');
        if (line.startsWith('#') || parts.size() != 2)
            continue;
        const QString &type = parts[0];
        if (type.size() == 1 && type[0] >= '0' && type[0] <= '5')
            records.push_back(parse_record(type[0].digitValue(), parts[1].split(',')));
    }
    if (records.empty()) // e.g. a web page instead of the factory calibration
        throw std::invalid_argument("It has no records");
    return records;
}

QString format_imu_calibration(const std::vector<ImuCalibration> &calibrations) {
    QStringList lines{"# Each line starts with \"calibration type:\"",
                      "# followed by the x, y and z calibration, separated by a comma.",
                      "# Multiplier and Divider are written as \"mul/div\"", ""};
    for (const auto &[type, values] : calibrations) {
        QStringList fields;
        for (int i = 0; i < field_count(type); ++i) {
            const QString value = QString::number(values[i]);
            fields += is_gain(type) ? value + '/' + QString::number(values[AXES + i]) : value;
        }
        lines += QString::number(type) + ": " + fields.join(", ");
    }
    return lines.join('\n');
}

QUrl get_imu_calibration_url(const QString &uid) {
    return get_address("DownloadServer") + "/imu_calibration/" + uid + ".txt";
}
