#pragma once

#include "simulator/behaviour.h"

#include <deque>

// The chip of the WIFI 2.0 extension, as seen from its serial port: the loader in its ROM, the flasher that is loaded
// into its RAM, and the flash memory. Any program that is started behaves like the flasher.
class Esp8266 {
public:
    enum Fault { NONE, SILENT, WRONG_DIGEST, REFUSES_TO_WRITE, STOPS_WRITING };

    static constexpr size_t FLASH_SIZE = 4 << 20, SECTOR = 4096;

    explicit Esp8266(Fault fault = NONE) : fault_(fault) {}

    void start_loader();
    void receive(std::span<const uint8_t> data);
    Bytes send(size_t size); // returns pending output, up to this size

    const Bytes &flash() const { return flash_; }
    const std::map<uint32_t, Bytes> &memory() const { return memory_; } // loaded data, by address
    bool runs_firmware() const { return state_ == FIRMWARE; }

private:
    enum State { FIRMWARE, LOADER, FLASHER, WRITE_COMMAND, WRITING };

    void decode(uint8_t byte);
    void handle(const Bytes &packet);
    void execute(int command, const Bytes &data, uint32_t checksum); // a command of the loader
    bool load(const Bytes &data, uint32_t checksum);
    void begin_writing(const Bytes &parameters);
    void write_block();
    void send_packet(const Bytes &packet);

    Fault fault_;
    State state_ = FIRMWARE;
    Bytes flash_;
    std::map<uint32_t, Bytes> memory_;
    uint32_t load_address_ = 0, load_size_ = 0;

    std::deque<uint8_t> output_;
    Bytes packet_; // being received
    bool escaped_ = false;

    Bytes unwritten_;
    uint32_t write_begin_ = 0, write_size_ = 0, written_ = 0;
};

// Connects the chip to the Master. Tests call this again with their own chip, to inspect it.
void equip_esp8266(SimulatedDevice &master, std::shared_ptr<Esp8266> chip);
