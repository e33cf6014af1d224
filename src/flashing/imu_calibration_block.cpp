#include "flashing/imu_calibration_block.h"

#include <stdexcept>

#include <QtEndian>

#include "bindings/checked.h"
#include "core/imu_calibration_text.h"

QByteArray pack_imu_calibration(const QString &text) {
    constexpr int USED_VALUES[] = {6, 3, 6, 3, 6, 8};
    constexpr int LOW_TEMPERATURE = 3, HIGH_TEMPERATURE = 7; // of the last record

    std::vector<ImuCalibration> records = parse_imu_calibration(text);
    if (records.size() != std::size(USED_VALUES))
        throw std::invalid_argument("It must have 6 records, not " + std::to_string(records.size()));
    // The sensor interpolates between the two temperatures, so they must differ.
    auto &temperatures = records.back().values;
    if (temperatures[HIGH_TEMPERATURE] <= temperatures[LOW_TEMPERATURE])
        temperatures[HIGH_TEMPERATURE] = checked<qint16>(temperatures[LOW_TEMPERATURE] + 1);

    QByteArray block;
    for (int type = 0; type < int(records.size()); ++type) {
        if (records[type].type != type)
            throw std::invalid_argument("Its records are not in order");
        for (int i = 0; i < USED_VALUES[type]; ++i) {
            const qint16 value = qToLittleEndian(records[type].values[i]);
            block.append(reinterpret_cast<const char *>(&value), sizeof value);
        }
    }
    return block;
}
