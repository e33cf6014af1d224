#include "simulator/payload_json.h"

#include <cmath>

namespace {

// Calls f with a value of the C++ type of an integer field.
template <class F> auto with_integer_type(char type, F f) {
    switch (type) {
    case 'b':
        return f(int8_t());
    case 'B':
        return f(uint8_t());
    case 'h':
        return f(int16_t());
    case 'H':
        return f(uint16_t());
    case 'i':
        return f(int32_t());
    case 'I':
        return f(uint32_t());
    case 'q':
        return f(int64_t());
    default:
        return f(uint64_t());
    }
}

json read_field(PayloadReader &reader, PayloadField field) {
    bool list = field.count != 0;
    switch (field.type) {
    case 's':
        return reader.read<std::string>();
    case 'c': {
        if (!list)
            return std::string(1, reader.read<char>());
        auto characters = reader.read<std::vector<char>>();
        return std::string(characters.begin(), characters.end());
    }
    case '!':
        return list ? json(reader.read<std::vector<bool>>()) : json(reader.read<bool>());
    case 'f':
        return reader.read<float>();
    default:
        return with_integer_type(field.type, [&](auto type) {
            using T = decltype(type);
            return list ? json(reader.read<std::vector<T>>()) : json(reader.read<T>());
        });
    }
}

template <class T> std::vector<T> padded(const json &list, int count) {
    auto values = list.get<std::vector<T>>();
    if (values.size() < size_t(count))
        values.resize(size_t(count));
    return values;
}

void write_field(PayloadWriter &writer, PayloadField field, const json &value) {
    bool list = field.count != 0;
    switch (field.type) {
    case 's':
        return writer.put(value.get<std::string>());
    case 'c': {
        std::string text = value.get<std::string>();
        if (text.size() > size_t(std::max(field.count, 1)))
            throw std::out_of_range("Text \"" + text + "\" is too long for its field");
        text.resize(size_t(std::max(field.count, 1)));
        return list ? writer.put(std::vector<char>(text.begin(), text.end())) : writer.put(text[0]);
    }
    case '!':
        return list ? writer.put(padded<bool>(value, field.count)) : writer.put(value.get<bool>());
    case 'f':
        return writer.put(value.get<float>());
    default:
        if (list && field.type == 'Q')
            return writer.put(padded<uint64_t>(value, field.count));
        if (list)
            return writer.put(padded<int64_t>(value, field.count));
        if (value.is_number_float())
            return writer.put(std::llround(value.get<double>()));
        return value.is_number_unsigned() ? writer.put(value.get<uint64_t>()) : writer.put(value.get<int64_t>());
    }
}

std::vector<PayloadField> fields_of(std::string_view form) {
    std::vector<PayloadField> fields;
    while (!form.empty())
        fields.push_back(take_field(form));
    return fields;
}

} // namespace

std::vector<json> payload_to_list(std::span<const uint8_t> payload, std::string_view form) {
    std::vector<json> values;
    PayloadReader reader(payload, form);
    for (const PayloadField &field : fields_of(form))
        values.push_back(read_field(reader, field));
    return values;
}

json payload_to_json(std::span<const uint8_t> payload, std::string_view form) {
    auto fields = fields_of(form);
    auto values = payload_to_list(payload, form);
    if (fields.size() == 1)
        return values[0];
    if (fields.empty() || fields[0].name.empty())
        return values.empty() ? json() : json(values);
    json object;
    for (size_t i = 0; i < fields.size(); ++i)
        object[std::string(fields[i].name)] = std::move(values[i]);
    return object;
}

Payload json_to_payload(const json &value, std::string_view form) {
    auto fields = fields_of(form);
    PayloadWriter writer(form);
    if (fields.size() == 1 && !value.is_object()) {
        write_field(writer, fields[0], value);
    } else if (value.is_object()) {
        for (const PayloadField &field : fields)
            write_field(writer, field, value.at(std::string(field.name)));
    } else {
        if (value.size() != fields.size())
            throw std::invalid_argument("Got " + std::to_string(value.size()) + " values for " + std::string(form));
        for (size_t i = 0; i < fields.size(); ++i)
            write_field(writer, fields[i], value[i]);
    }
    return writer.finish();
}
