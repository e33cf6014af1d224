// Transfers of data that doesn't fit into one packet. Each call of a stream function transfers one chunk, with its
// offset and the total length.
#pragma once

#include "bindings/callback.h"
#include "bindings/device_class.h"
#include "bindings/error.h"
#include "bindings/payload.h"

#include <functional>
#include <memory>
#include <mutex>

namespace streaming {

inline constexpr int MAXIMUM_LENGTH = 65535;

// A chunk received from a device. Refers to the data without copying it.
template <class T> struct Chunk {
    template <size_t Size>
    Chunk(int length, int offset, const std::array<T, Size> &data) : length(length), offset(offset), data(data) {}

    int length; // of the whole transfer
    int offset;
    std::span<const T> data;
};

// Returns the first length items of a partly filled field. Limits length to the field, in case the device claims more.
template <class T, size_t Size> std::vector<T> cut(const std::array<T, Size> &field, int length) {
    return std::vector<T>(field.begin(), field.begin() + std::clamp(length, 0, int(Size)));
}

inline void check_length(const std::string &stream, size_t length, size_t maximum) {
    if (length > maximum)
        throw Error(Error::INVALID_PARAMETER, stream + " can be at most " + std::to_string(maximum) + " items long");
}

// Returns the items as a field of fixed size, padded with zeros. Throws if they are too many.
template <int Size, class T> std::array<T, Size> pad(const std::string &stream, const std::vector<T> &items) {
    check_length(stream, items.size(), Size);
    std::array<T, Size> field{};
    std::copy(items.begin(), items.end(), field.begin());
    return field;
}

// Returns the chunk at offset. The last chunk is padded with zeros.
template <int Size, class T> std::array<T, Size> slice(const std::vector<T> &data, int offset) {
    std::array<T, Size> chunk{};
    std::copy_n(data.begin() + offset, std::min(Size, int(data.size()) - offset), chunk.begin());
    return chunk;
}

// Calls send(length, offset, chunk) for each chunk and returns the last result.
template <int Size, class T, class Lock, class Send>
auto write(const std::string &stream, const std::vector<T> &data, Lock lock, Send send) {
    check_length(stream, data.size(), MAXIMUM_LENGTH);
    int length = int(data.size());
    if (length == 0)
        return send(0, 0, std::array<T, Size>{});
    auto guard = lock();
    int offset = 0;
    for (; offset + Size < length; offset += Size)
        send(length, offset, slice<Size>(data, offset));
    return send(length, offset, slice<Size>(data, offset));
}

// Like write(), but a chunk that is only partly accepted ends the transfer. Returns the number of accepted items.
template <int Size, class T, class Lock, class Send>
uint32_t write_counted(const std::string &stream, const std::vector<T> &data, Lock lock, Send send) {
    check_length(stream, data.size(), MAXIMUM_LENGTH);
    int length = int(data.size());
    if (length == 0)
        return send(0, 0, std::array<T, Size>{});
    auto guard = lock();
    uint32_t written = 0;
    for (int offset = 0; offset < length; offset += Size) {
        int accepted = send(length, offset, slice<Size>(data, offset));
        written += uint32_t(accepted);
        if (accepted < Size)
            break;
    }
    return written;
}

// Reads the transfer that begins with chunk, and returns its data.
template <class T, class Next> std::vector<T> gather(const std::string &stream, Chunk<T> chunk, Next next) {
    std::vector<T> data;
    while (chunk.offset == int(data.size())) {
        data.insert(data.end(), chunk.data.begin(), chunk.data.end());
        if (int(data.size()) >= chunk.length) {
            data.resize(size_t(chunk.length));
            return data;
        }
        chunk = next();
    }
    // Read on to the end of the device's transfer, so that the next call starts with a new one. The limit is for
    // devices that never get there.
    int size = int(chunk.data.size());
    for (int left = (MAXIMUM_LENGTH + size - 1) / size; left > 0 && chunk.offset + size < chunk.length; --left)
        chunk = next();
    throw Error(Error::STREAM_OUT_OF_SYNC, stream + " stream is out-of-sync");
}

// Calls next() for each chunk and returns all data.
template <class Next> auto read(const std::string &stream, std::unique_lock<std::mutex>, Next next) {
    return gather(stream, next(), next);
}

// Like read(), but for data of a fixed length. Returns an empty vector if the device has no data yet.
template <class Next> auto read_fixed(const std::string &stream, std::unique_lock<std::mutex>, Next next) {
    constexpr int NO_DATA = 65535;
    auto first = next();
    return first.offset == NO_DATA ? decltype(gather(stream, first, next))() : gather(stream, first, next);
}

template <class T> inline constexpr bool is_stream = false;
template <class T> inline constexpr bool is_stream<std::optional<std::vector<T>>> = true;

// The one type of the list that is a stream.
template <class First, class... Rest>
struct FindStream : std::conditional_t<is_stream<First>, std::type_identity<First>, FindStream<Rest...>> {};
template <class Last> struct FindStream<Last> : std::type_identity<Last> {};

// Collects the chunks of a high-level callback and calls the handler once for each complete transfer, or with nullopt
// if a chunk was lost.
template <class... Values> class Assembler {
public:
    using Handler = std::function<void(Values...)>;

    // A handler that replaces another one also receives the transfer that has already begun.
    Assembler(const HighLevelCallbackInfo &callback, std::string_view form, Handler handler,
              const Assembler *replaced = nullptr)
        : callback_(callback),
          form_(form),
          handler_(std::move(handler)),
          buffer_(replaced ? replaced->buffer_ : std::make_shared<Buffer>()) {}

    void operator()(std::span<const uint8_t> payload) {
        PayloadReader reader(payload, form_);
        std::string_view roles = callback_.roles;
        Position position{callback_.fixed_length, 0};
        std::tuple<Values...> values{read<Values>(reader, roles, position)...};
        if (assemble(std::get<Stream>(values), position))
            std::apply(handler_, std::move(values));
    }

private:
    using Stream = typename FindStream<Values...>::type;
    using Buffer = typename Stream::value_type;

    struct Position {
        int length, offset;
    };

    // Reads the next value for the handler. Length and offset, whose fields precede the data, go to position instead.
    template <class Value> static Value read(PayloadReader &reader, std::string_view &roles, Position &position) {
        for (;;) {
            std::string_view role = roles.substr(0, roles.find(' '));
            roles.remove_prefix(std::min(roles.size(), role.size() + 1));
            if (role == "length")
                position.length = reader.read<int>();
            else if (role == "offset")
                position.offset = reader.read<int>();
            else if constexpr (is_stream<Value>)
                return reader.read<typename Value::value_type>();
            else
                return reader.read<Value>();
        }
    }

    // Replaces the data of a chunk by the data for the handler. Returns false if the handler is not to be called yet.
    bool assemble(Stream &data, Position position) {
        if (position.offset != int(buffer_->size())) {
            bool lost = !buffer_->empty(); // if empty, the beginning was missed, or the loss already reported
            buffer_->clear();
            data.reset();
            return lost;
        }
        const Buffer &chunk = data.value();
        buffer_->insert(buffer_->end(), chunk.begin(), chunk.end());
        if (callback_.single_chunk)
            position.length = std::min(position.length, int(buffer_->size()));
        if (int(buffer_->size()) < position.length)
            return false;
        buffer_->resize(size_t(position.length));
        data = std::exchange(*buffer_, {});
        return true;
    }

    HighLevelCallbackInfo callback_;
    std::string_view form_;
    Handler handler_;
    std::shared_ptr<Buffer> buffer_; // used only on the callback thread
};

} // namespace streaming
