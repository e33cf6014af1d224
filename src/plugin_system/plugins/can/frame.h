#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include <QString>

namespace can {

enum FrameType { STANDARD_DATA, STANDARD_REMOTE, EXTENDED_DATA, EXTENDED_REMOTE };

inline const QStringList FRAME_TYPES = {"Standard Data", "Standard Remote", "Extended Data", "Extended Remote"};

inline bool is_extended(int type) {
    return type == EXTENDED_DATA || type == EXTENDED_REMOTE;
}
inline bool is_data(int type) {
    return type == STANDARD_DATA || type == EXTENDED_DATA;
}

constexpr int MAX_DATA = 8;               // bytes
constexpr int MAX_LENGTH = 15;            // largest value of the length field
constexpr int STANDARD_MASK = 0x7ff;      // 11 bits
constexpr int EXTENDED_MASK = 0x1fffffff; // 29 bits

// A frame read from the bus. Kept small, since the history may hold millions.
struct Frame {
    uint32_t identifier; // as encoded by the device
    uint8_t type, length;
    std::array<uint8_t, MAX_DATA> data;
};

// A column of the history.
struct Column {
    QString title;
    int width;
    QString widest_text; // widens the column if necessary
    QString (*text)(const Frame &);
};

Column type_column();
Column data_column();
Column length_column();

// Formats a number like SpinBoxHex: "01 23".
QString hex(uint32_t number);

} // namespace can
