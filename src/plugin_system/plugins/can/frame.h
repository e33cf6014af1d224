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
constexpr int MAX_LENGTH = 15;            // that a frame can claim
constexpr int STANDARD_MASK = 0x7ff;      // 11 bits
constexpr int EXTENDED_MASK = 0x1fffffff; // 29 bits

// A frame from the bus. There are many.
struct Frame {
    uint32_t identifier; // as the device codes it
    uint8_t type, length;
    std::array<uint8_t, MAX_DATA> data;
};

// What the history shows of each frame.
struct Column {
    QString title;
    int width;
    QString widest_text; // which may need more
    QString (*text)(const Frame &);
};

Column type_column();
Column data_column();
Column length_column();

// As SpinBoxHex shows a number: "01 23".
QString hex(uint32_t number);

} // namespace can
