#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// Digits of a UID text, by value.
inline constexpr std::string_view BASE58 = "123456789abcdefghijkmnopqrstuvwxyzABCDEFGHJKLMNPQRSTUVWXYZ";

std::string base58encode(uint64_t value);

// Throws Error::INVALID_UID if text contains an invalid character or doesn't fit into 64 bits.
uint64_t base58decode(std::string_view text);

// Returns the UID that a module with a 64-bit UID uses in packets.
uint32_t uid64_to_uid32(uint64_t uid64);
