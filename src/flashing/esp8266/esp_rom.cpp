#include "flashing/esp8266/esp_rom.h"

#include <numeric>

#include <QtEndian>

#include "core/job.h"
#include "flashing/fatal_error.h"

using namespace std::chrono_literals;

namespace {

constexpr quint8 ESP_CHECKSUM_MAGIC = 0xEF;

quint32 get_checksum(const QByteArray &block) {
    return std::accumulate(block.begin(), block.end(), ESP_CHECKSUM_MAGIC,
                           [](quint8 sum, char byte) { return quint8(sum ^ quint8(byte)); });
}

} // namespace

QByteArray to_words(const std::vector<quint32> &values) {
    QByteArray bytes(int(4 * values.size()), 0);
    qToLittleEndian<quint32>(values.data(), qsizetype(values.size()), bytes.data());
    return bytes;
}

void ESPROM::connect() {
    for (int round = 0; round < 10; ++round) {
        check_job();
        port_.start_bootloader();
        port_.pause(100ms);
        port_.set_timeout(300ms);
        for (int attempt = 0; attempt < 10; ++attempt) {
            try {
                reader_ = SlipReader(port_);
                sync();
                port_.set_timeout(3s);
                return;
            } catch (const std::runtime_error &) { // the chip isn't ready yet
                port_.pause(50ms);
            }
        }
    }
    throw FatalError("Failed to connect to ESP8266");
}

void ESPROM::sync() {
    command(ESP_SYNC, QByteArray("\x07\x07\x12\x20") + QByteArray(32, 0x55));
    for (int i = 0; i < 7; ++i) // the bootloader answers eight times
        read_response();
}

void ESPROM::run_stub(const FlasherStub &stub, const std::vector<quint32> &parameters) {
    if (stub.num_params != int(parameters.size()))
        throw FatalError("Stub requires " + QByteArray::number(stub.num_params) + " params, " +
                         QByteArray::number(int(parameters.size())) + " provided");
    load(to_words(parameters) + stub.code, stub.params_start);
    load(stub.data, stub.data_start);
    execute(ESP_MEM_END, to_words({stub.entry == 0, stub.entry}), "Failed to leave RAM download mode");
}

void ESPROM::load(const QByteArray &block, quint32 address) {
    const auto size = quint32(block.size());
    execute(ESP_MEM_BEGIN, to_words({size, 1, size, address}), "Failed to enter RAM download mode");
    execute(ESP_MEM_DATA, to_words({size, 0, 0, 0}) + block, "Failed to write to target RAM", get_checksum(block));
}

void ESPROM::execute(Command command, const QByteArray &data, const char *failure, quint32 checksum) {
    if (this->command(command, data, checksum) != QByteArray(2, 0))
        throw FatalError(failure);
}

QByteArray ESPROM::command(Command command, const QByteArray &data, quint32 checksum) {
    QByteArray request(4, 0);
    request[1] = char(command);
    qToLittleEndian(quint16(data.size()), request.data() + 2);
    write_packet(request + to_words({checksum}) + data);
    return read_response(command);
}

QByteArray ESPROM::read_response(std::optional<Command> command) {
    for (int i = 0; i < 100; ++i) {
        const QByteArray packet = read_packet();
        if (packet.size() >= 8 && packet[0] == 1 && (!command || packet[1] == char(*command)))
            return packet.mid(8);
    }
    throw FatalError("Response doesn't match request");
}
