#include "plugin_system/plugins/can/frame.h"

#include <algorithm>

namespace can {

static QString to_text(const QByteArray &bytes) {
    return bytes.toHex(' ').toUpper();
}

QString hex(uint32_t number) {
    QByteArray bytes;
    do
        bytes.prepend(char(number));
    while (number >>= 8);
    return to_text(bytes);
}

Column type_column() {
    return {"Frame Type", 150, "Standard Remote",
            [](const Frame &frame) { return FRAME_TYPES.value(frame.type, "Unknown"); }};
}

Column data_column() {
    return {"Data [Hex]", 300, "00 00 00 00 00 00 00 00", [](const Frame &frame) {
                const int size = is_data(frame.type) ? std::min<int>(frame.length, MAX_DATA) : 0;
                return to_text({reinterpret_cast<const char *>(frame.data.data()), size});
            }};
}

Column length_column() {
    return {"Length", 100, "Length", [](const Frame &frame) { return QString::number(frame.length); }};
}

} // namespace can
