#pragma once

#include "bindings/checked.h"

#include <array>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <vector>

// A payload form such as "period:I option:c min:H max:H data:60B" describes the fields of a payload, one token each,
// packed little-endian without gaps. Types: b B h H i I q Q f integers and float, c character, ! bool, Ns a string of
// N bytes, NX an array of N elements (bools eight to a byte).
struct PayloadField {
    std::string_view name;
    char type = 0;
    int count = 0; // 0 for a single value

    constexpr int size() const;
};

// Cuts the first field off the form. An empty form gives a field of type 0.
constexpr PayloadField take_field(std::string_view &form);

constexpr int payload_size(std::string_view form);

// The bytes of one payload; the length byte of a packet limits them.
struct Payload {
    static constexpr int MAXIMUM_SIZE = 255 - 8;

    std::array<uint8_t, MAXIMUM_SIZE> bytes;
    int size = 0;

    operator std::span<const uint8_t>() const { return {bytes.data(), size_t(size)}; }
};

// Writes values field by field into a payload. A value that does not fit its field throws before anything is sent.
class PayloadWriter {
public:
    explicit PayloadWriter(std::string_view form) : form_(form) {}

    void put(bool value);
    void put(char value);
    void put(float value);
    void put(const std::string &value);
    template <class T>
        requires std::is_integral_v<T>
    void put(T value);
    template <class T> void put(Checked<T> value) { put(T(value)); }
    template <class T, size_t N> void put(const std::array<T, N> &values) { put_elements(values); }
    template <class T> void put(const std::vector<T> &values) { put_elements(values); }

    // The whole payload. Throws if a field is still missing.
    const Payload &finish() const;

private:
    PayloadField next(char wanted);
    uint8_t *grow(int size);
    void put_integer(char type, int64_t value);
    void put_integer(char type, uint64_t value);
    template <class Sequence> void put_elements(const Sequence &values);

    std::string_view form_;
    Payload payload_;
};

// Reads values field by field from a payload, which must be as long as its form says.
class PayloadReader {
public:
    PayloadReader(std::span<const uint8_t> payload, std::string_view form);

    template <class T> T read();

private:
    PayloadField next();
    const uint8_t *take(int size);
    bool read_bit(const uint8_t *bytes, int index) const { return bytes[index / 8] >> (index % 8) & 1; }
    int64_t take_integer(char type);
    template <class T> T take_element(char type);

    std::span<const uint8_t> payload_;
    std::string_view form_;
};

// Records give their fields in order, so that they can be filled, compared and printed without knowing them.
template <class T>
concept Record = requires(T record) { record.as_tuple(); };

#include "bindings/payload_impl.h"
