#include "bindings/uid.h"

#include "bindings/error.h"

std::string base58encode(uint64_t value) {
    std::string text;
    do {
        text.insert(text.begin(), BASE58[value % 58]);
        value /= 58;
    } while (value > 0);
    return text;
}

uint64_t base58decode(std::string_view text) {
    uint64_t value = 0;
    bool too_big = false;
    for (char character : text) {
        size_t digit = BASE58.find(character);
        if (digit == BASE58.npos)
            throw Error(Error::INVALID_UID, "UID \"" + std::string(text) + "\" contains invalid character");
        too_big |= __builtin_mul_overflow(value, uint64_t(58), &value);
        too_big |= __builtin_add_overflow(value, uint64_t(digit), &value);
    }
    if (too_big)
        throw Error(Error::INVALID_UID, "UID \"" + std::string(text) + "\" is too big");
    return value;
}

uint32_t uid64_to_uid32(uint64_t uid64) {
    auto low = uint32_t(uid64);
    auto high = uint32_t(uid64 >> 32);
    return (low & 0x00000fff) | (low & 0x0f000000) >> 12 | (high & 0x0000003f) << 16 | (high & 0x000f0000) << 6 |
           (high & 0x3f000000) << 2;
}
