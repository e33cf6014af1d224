#include "bindings/payload.h"

namespace {

template <class T, class Wide> void store(uint8_t *bytes, Wide value) {
    if (!std::in_range<T>(value))
        throw std::out_of_range("Value " + std::to_string(value) + " does not fit its field");
    for (size_t i = 0; i < sizeof(T); ++i)
        bytes[i] = uint8_t(std::make_unsigned_t<T>(value) >> (8 * i));
}

template <class Wide> void store_integer(char type, uint8_t *bytes, Wide value) {
    switch (type) {
    case 'b':
        return store<int8_t>(bytes, value);
    case 'B':
        return store<uint8_t>(bytes, value);
    case 'h':
        return store<int16_t>(bytes, value);
    case 'H':
        return store<uint16_t>(bytes, value);
    case 'i':
        return store<int32_t>(bytes, value);
    case 'I':
        return store<uint32_t>(bytes, value);
    case 'q':
        return store<int64_t>(bytes, value);
    case 'Q':
        return store<uint64_t>(bytes, value);
    default:
        throw std::logic_error("Integer for a payload field of another type");
    }
}

} // namespace

PayloadField PayloadWriter::next(char wanted) {
    PayloadField field = take_field(form_);
    if (field.type == 0 || (wanted != 0 && field.type != wanted))
        throw std::logic_error("Value for a payload field of another type");
    return field;
}

uint8_t *PayloadWriter::grow(int size) {
    if (payload_.size + size > Payload::MAXIMUM_SIZE)
        throw std::logic_error("Payload form is too long for a packet");
    uint8_t *bytes = payload_.bytes.data() + payload_.size;
    std::fill_n(bytes, size, uint8_t(0));
    payload_.size += size;
    return bytes;
}

void PayloadWriter::put_integer(char type, int64_t value) {
    store_integer(type, grow(PayloadField{{}, type, 0}.size()), value);
}

void PayloadWriter::put_integer(char type, uint64_t value) {
    store_integer(type, grow(PayloadField{{}, type, 0}.size()), value);
}

void PayloadWriter::put(bool value) {
    next('!');
    *grow(1) = value;
}

void PayloadWriter::put(char value) {
    next('c');
    *grow(1) = uint8_t(value);
}

void PayloadWriter::put(float value) {
    next('f');
    put_integer('I', uint64_t(std::bit_cast<uint32_t>(value)));
}

void PayloadWriter::put(const std::string &value) {
    PayloadField field = next('s');
    std::copy_n(value.begin(), std::min(value.size(), size_t(field.count)), grow(field.count));
}

const Payload &PayloadWriter::finish() const {
    if (!form_.empty())
        throw std::logic_error("Payload lacks values");
    return payload_;
}

PayloadReader::PayloadReader(std::span<const uint8_t> payload, std::string_view form)
    : payload_(payload), form_(form) {}

PayloadField PayloadReader::next() {
    PayloadField field = take_field(form_);
    if (field.type == 0)
        throw std::logic_error("Payload has no more fields");
    return field;
}

const uint8_t *PayloadReader::take(int size) {
    if (payload_.size() < size_t(size))
        throw std::out_of_range("Payload is shorter than its form");
    const uint8_t *bytes = payload_.data();
    payload_ = payload_.subspan(size_t(size));
    return bytes;
}

int64_t PayloadReader::take_integer(char type) {
    int size = PayloadField{{}, type, 0}.size();
    const uint8_t *bytes = take(size);
    uint64_t value = 0;
    for (int i = 0; i < size; ++i)
        value |= uint64_t(bytes[i]) << (8 * i);
    int unused_bits = 64 - 8 * size;
    bool is_signed = type >= 'a';
    return is_signed ? int64_t(value << unused_bits) >> unused_bits : int64_t(value);
}
