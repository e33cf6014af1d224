#pragma once

#include <initializer_list>
#include <optional>
#include <vector>

#include "flashing/esp8266/flasher_stub.h"
#include "flashing/esp8266/slip_reader.h"

// Converts numbers to 32-bit little-endian words, as used by the ESP8266 and the stub.
QByteArray to_words(const std::vector<quint32> &values);

// Client of the ESP8266's ROM bootloader, which loads programs into RAM and starts them.
class ESPROM {
public:
    explicit ESPROM(QNSerial &port) : port_(port), reader_(port) {}

    void connect();
    // Loads and starts the stub. The parameters are placed in front of its code.
    void run_stub(const FlasherStub &stub, const std::vector<quint32> &parameters);

    // For communication with the program that the bootloader has started.
    QNSerial &port() { return port_; }
    QByteArray read_packet() { return reader_.read_packet(); }
    void write_packet(const QByteArray &packet) { port_.write(slip_frame(packet)); }

private:
    enum Command {
        ESP_FLASH_BEGIN = 2,
        ESP_FLASH_DATA = 3,
        ESP_FLASH_END = 4,
        ESP_MEM_BEGIN = 5,
        ESP_MEM_END = 6,
        ESP_MEM_DATA = 7,
        ESP_SYNC = 8,
        ESP_WRITE_REG = 9,
        ESP_READ_REG = 10,
    };

    // Both return the body of a response.
    QByteArray command(Command command, const QByteArray &data, quint32 checksum = 0);
    QByteArray read_response(std::optional<Command> command = {}); // to any command if none is given
    // Throws FatalError with failure as its text, unless the bootloader reports success.
    void execute(Command command, const QByteArray &data, const char *failure, quint32 checksum = 0);
    void sync();
    void load(const QByteArray &block, quint32 address);

    QNSerial &port_;
    SlipReader reader_;
};
