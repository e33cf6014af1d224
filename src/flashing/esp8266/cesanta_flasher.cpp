#include "flashing/esp8266/cesanta_flasher.h"

#include <QCryptographicHash>
#include <QtEndian>

#include "flashing/fatal_error.h"

namespace {

constexpr int ESP_FLASH_BLOCK = 1024, MAX_IN_FLIGHT = 5 * ESP_FLASH_BLOCK;
constexpr int MAX_REPETITIONS = 10; // consecutive reports without a newly written block

QByteArray hexify(const QByteArray &packet) {
    return packet.toHex().toUpper();
}

FatalError failed(const char *failure, const QByteArray &status) {
    return FatalError(failure + QByteArray::number(quint8(status[0]), 16));
}

} // namespace

CesantaFlasher::CesantaFlasher(ESPROM &rom, const FlasherStub &stub) : rom_(rom) {
    rom_.run_stub(stub, {0}); // 0 keeps the baud rate
    if (const QByteArray greeting = rom_.read_packet(); greeting != "OHAI")
        throw FatalError("Failed to connect to the flasher (got " + hexify(greeting) + ")");
}

void CesantaFlasher::start(Command command) {
    rom_.write_packet(QByteArray(1, char(command)));
}

void CesantaFlasher::flash_write(quint32 address, const QByteArray &data, const std::function<void(int)> &progress) {
    start(CMD_FLASH_WRITE);
    rom_.write_packet(to_words({address, quint32(data.size()), 1}));

    qint64 written = 0;
    int repetitions = 0;
    for (int sent = 0; written < data.size();) {
        const QByteArray packet = rom_.read_packet();
        if (packet.size() == 1)
            throw failed("Write failure, status: ", packet);
        if (packet.size() != 4)
            throw FatalError("Unexpected packet while writing: " + hexify(packet));
        const qint64 count = qFromLittleEndian<quint32>(packet.data());
        repetitions = count > written ? 0 : repetitions + 1;
        if (repetitions > MAX_REPETITIONS)
            throw FatalError("The flasher has stopped writing");
        written = count;
        progress(int(written / ESP_FLASH_BLOCK));
        for (; sent < data.size() && sent - written < MAX_IN_FLIGHT; sent += ESP_FLASH_BLOCK)
            rom_.port().write(data.mid(sent, ESP_FLASH_BLOCK));
    }

    const QByteArray digest = rom_.read_packet(), expected = QCryptographicHash::hash(data, QCryptographicHash::Md5);
    if (digest.size() != expected.size())
        throw FatalError("Expected digest, got: " + hexify(digest));
    if (digest != expected)
        throw FatalError("Digest mismatch: expected " + hexify(expected) + ", got " + hexify(digest));
    check_status("Write failure, status: ");
}

void CesantaFlasher::boot_fw() {
    start(CMD_BOOT_FW);
    check_status("Boot failure, status: ");
}

void CesantaFlasher::check_status(const char *failure) {
    const QByteArray status = rom_.read_packet();
    if (status.size() != 1)
        throw FatalError("Expected status, got: " + hexify(status));
    if (status[0] != 0)
        throw failed(failure, status);
}
