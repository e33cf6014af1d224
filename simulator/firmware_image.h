#pragma once

#include "simulator/packet_server.h"

#include <array>
#include <optional>

// Firmware for a simulated device: says what it is for, and is filled with noise. Its program ends with the magic
// number of all firmwares, and behind it the memory is empty up to the last page.
struct FirmwareImage {
    static constexpr size_t PAGE = 256;

    int identifier;
    std::array<uint8_t, 3> version;
    uint8_t pages = 12, program_pages = 10;

    Bytes make() const;
    // From a device's memory; nothing if none was ever written. The content may be damaged all the same.
    static std::optional<FirmwareImage> read(const Bytes &memory);

    // What a device finds wrong with its memory. The numbers are the answers of KVX modules.
    enum Fault { NONE, OTHER_DEVICE, NO_MAGIC_NUMBER, WRONG_LENGTH, CRC_MISMATCH };
    static Fault check(const Bytes &memory, int identifier);
};
