#include "flashing/esp8266/slip_reader.h"

#include <algorithm>

#include "flashing/fatal_error.h"

namespace {

constexpr char END = '\xC0', ESCAPE = '\xDB', ESCAPED_END = '\xDC', ESCAPED_ESCAPE = '\xDD';
constexpr int LARGEST_PACKET = 1024; // those of bootloader and flasher have only a few bytes

} // namespace

QByteArray slip_frame(const QByteArray &packet) {
    QByteArray frame = packet;
    frame.replace(ESCAPE, QByteArray{}.append(ESCAPE).append(ESCAPED_ESCAPE));
    frame.replace(END, QByteArray{}.append(ESCAPE).append(ESCAPED_END));
    return frame.prepend(END).append(END);
}

char SlipReader::read_byte(const char *expected) {
    if (position_ == received_.size()) {
        received_ = port_->read(std::max(1, port_->waiting()));
        position_ = 0;
        if (received_.isEmpty())
            throw FatalError(QByteArray("Timed out waiting for packet ") + expected);
    }
    return received_[position_++];
}

QByteArray SlipReader::read_packet() {
    if (const char head = read_byte("header"); head != END)
        throw FatalError("Invalid head of packet (0x" + QByteArray(1, head).toHex() + ")");
    QByteArray packet;
    for (char byte; (byte = read_byte("content")) != END;) {
        if (byte == ESCAPE) {
            const char escaped = read_byte("content");
            if (escaped != ESCAPED_END && escaped != ESCAPED_ESCAPE)
                throw FatalError("Invalid SLIP escape (0x" + QByteArray{}.append(byte).append(escaped).toHex() + ")");
            byte = escaped == ESCAPED_END ? END : ESCAPE;
        }
        packet.append(byte);
        if (packet.size() > LARGEST_PACKET)
            throw FatalError("Packet without an end");
    }
    return packet;
}
