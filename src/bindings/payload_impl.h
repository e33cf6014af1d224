// Template and constexpr definitions of payload.h.
#pragma once

#include <algorithm>
#include <bit>
#include <stdexcept>
#include <utility>

constexpr int PayloadField::size() const {
    int elements = count == 0 ? 1 : count;
    switch (type) {
    case '!':
        return (elements + 7) / 8;
    case 'h':
    case 'H':
        return 2 * elements;
    case 'i':
    case 'I':
    case 'f':
        return 4 * elements;
    case 'q':
    case 'Q':
        return 8 * elements;
    case 0:
        return 0;
    default: // b B c s
        return elements;
    }
}

constexpr PayloadField take_field(std::string_view &form) {
    PayloadField field;
    std::string_view token = form.substr(0, form.find(' '));
    form.remove_prefix(token.size() < form.size() ? token.size() + 1 : form.size());
    if (size_t colon = token.find(':'); colon != token.npos) {
        field.name = token.substr(0, colon);
        token.remove_prefix(colon + 1);
    }
    for (; token.size() > 1; token.remove_prefix(1))
        field.count = field.count * 10 + (token[0] - '0');
    if (!token.empty())
        field.type = token[0];
    return field;
}

constexpr int payload_size(std::string_view form) {
    int size = 0;
    while (!form.empty())
        size += take_field(form).size();
    return size;
}

template <class T>
    requires std::is_integral_v<T>
void PayloadWriter::put(T value) {
    using Wide = std::conditional_t<std::is_signed_v<T>, int64_t, uint64_t>;
    put_integer(next(0).type, Wide(value));
}

template <class Sequence> void PayloadWriter::put_elements(const Sequence &values) {
    using T = typename Sequence::value_type;
    PayloadField field = next(std::is_same_v<T, bool> ? '!' : std::is_same_v<T, char> ? 'c' : 0);
    if (int(values.size()) != field.count)
        throw std::invalid_argument(std::is_same_v<T, bool> ? "Incorrect bool list length" : "Incorrect list length");
    if constexpr (std::is_same_v<T, bool>) {
        uint8_t *bytes = grow(field.size());
        for (int i = 0; i < field.count; ++i)
            bytes[i / 8] |= uint8_t(values[size_t(i)]) << (i % 8);
    } else if constexpr (std::is_same_v<T, char>) {
        std::copy(values.begin(), values.end(), grow(field.count));
    } else {
        for (T value : values)
            put_integer(field.type, std::conditional_t<std::is_signed_v<T>, int64_t, uint64_t>(value));
    }
}

template <class T> T PayloadReader::take_element(char type) {
    if constexpr (std::is_same_v<T, float>) {
        return std::bit_cast<float>(uint32_t(take_integer('I')));
    } else {
        return T(take_integer(type));
    }
}

template <class T> T PayloadReader::read() {
    if constexpr (Record<T>) {
        T record;
        std::apply([this](auto &...fields) { ((fields = read<std::remove_reference_t<decltype(fields)>>()), ...); },
                   record.as_tuple());
        return record;
    } else {
        PayloadField field = next();
        if constexpr (std::is_same_v<T, std::string>) {
            const uint8_t *bytes = take(field.count);
            return std::string(bytes, std::find(bytes, bytes + field.count, uint8_t(0)));
        } else if constexpr (std::is_arithmetic_v<T>) {
            return take_element<T>(field.type);
        } else {
            using Element = typename T::value_type;
            T values{};
            if constexpr (requires { values.resize(1); })
                values.resize(size_t(field.count));
            if (int(values.size()) != field.count)
                throw std::logic_error("Payload field has another length");
            if constexpr (std::is_same_v<Element, bool>) {
                const uint8_t *bytes = take(field.size());
                for (int i = 0; i < field.count; ++i)
                    values[size_t(i)] = read_bit(bytes, i);
            } else {
                for (auto &value : values)
                    value = take_element<Element>(field.type);
            }
            return values;
        }
    }
}
