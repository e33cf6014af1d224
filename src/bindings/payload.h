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
// packed little-endian without gaps. Types: bB hH iI qQ integers of 8 to 64 bits (capitals: unsigned), f float, c
// character, ! bool, 20s a string of 20 bytes, 60B an array of 60 elements (bools: 8 per byte).
struct PayloadField {
    std::string_view name;
    char type = 0;
    int count = 0; // 0 for a single value

    constexpr int size() const;
};

// Removes the first field from form and returns it. Its type is 0 if form is empty.
constexpr PayloadField take_field(std::string_view &form);

constexpr int payload_size(std::string_view form);

// The payload of one packet. The length byte of the header limits its size.
struct Payload {
    static constexpr int MAXIMUM_SIZE = 255 - 8;

    std::array<uint8_t, MAXIMUM_SIZE> bytes;
    int size = 0;

    operator std::span<const uint8_t>() const { return {bytes.data(), size_t(size)}; }
};

// Writes values field by field into a payload. Throws if a number or list doesn't fit its field, but truncates texts.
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

    // Returns the payload. Throws if a field is missing.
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

// Reads values field by field from a payload, whose length has to match its form.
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

// Records return all their fields in order, so that generic code can fill, compare and print them.
template <class T>
concept Record = requires(T record) { record.as_tuple(); };

#include "bindings/payload_impl.h"
