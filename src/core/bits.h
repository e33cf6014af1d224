#pragma once

#include <cstdint>
#include <vector>

// Returns the lowest count bits of mask, bit 0 first.
template <class T = bool> std::vector<T> to_bits(uint32_t mask, int count) {
    std::vector<T> bits;
    for (int i = 0; i < count; ++i)
        bits.push_back(mask >> i & 1);
    return bits;
}
