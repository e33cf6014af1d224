#pragma once

#include <array>
#include <cstdint>
#include <span>

// A packet consists of a header of 8 bytes and a payload. The getters require at least a complete header.

inline constexpr uint32_t BROADCAST_UID = 0; // every device
inline constexpr uint32_t DAEMON_UID = 1;    // the daemon itself, which answers like a device
inline constexpr size_t PACKET_HEADER_SIZE = 8;

inline std::array<uint8_t, PACKET_HEADER_SIZE> create_packet_header(uint32_t uid, size_t length, int function_id,
                                                                    int sequence_number, bool response_expected) {
    return {uint8_t(uid),
            uint8_t(uid >> 8),
            uint8_t(uid >> 16),
            uint8_t(uid >> 24),
            uint8_t(length),
            uint8_t(function_id),
            uint8_t(sequence_number << 4 | int(response_expected) << 3),
            0};
}

inline uint32_t get_uid_from_data(std::span<const uint8_t> packet) {
    return packet[0] | uint32_t(packet[1]) << 8 | uint32_t(packet[2]) << 16 | uint32_t(packet[3]) << 24;
}

inline size_t get_length_from_data(std::span<const uint8_t> packet) {
    return packet[4];
}

inline int get_function_id_from_data(std::span<const uint8_t> packet) {
    return packet[5];
}

// Returns 0 for callbacks, which answer no request.
inline int get_sequence_number_from_data(std::span<const uint8_t> packet) {
    return packet[6] >> 4;
}

inline int get_error_code_from_data(std::span<const uint8_t> packet) {
    return packet[7] >> 6;
}
