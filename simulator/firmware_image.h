#pragma once

#include "simulator/packet_server.h"

#include <array>
#include <optional>

// Firmware for a simulated device: a valid header, dummy data as the program, and a checksum. The program ends with the
// magic number of all firmwares and is padded with zeros.
struct FirmwareImage {
    static constexpr size_t PAGE = 256;

    int identifier;
    std::array<uint8_t, 3> version;
    uint8_t pages = 12, program_pages = 10;

    Bytes make() const;
    // Reads the header from a device's memory, without checking the content. Returns nothing if the memory is empty.
    static std::optional<FirmwareImage> read(const Bytes &memory);

    // Result of checking the memory. The values are those that KVX modules answer.
    enum Fault { NONE, OTHER_DEVICE, NO_MAGIC_NUMBER, WRONG_LENGTH, CRC_MISMATCH };
    static Fault check(const Bytes &memory, int identifier);
};
