#pragma once

#include "bindings/device_class.h"
#include "simulator/packet_server.h"
#include "simulator/payload_json.h"

// Streams are sequences that may be longer than a packet: JSON arrays, or strings if they consist of characters.
size_t stream_length(const json &items);
json stream_slice(const json &items, size_t begin, size_t size);

// Splits a high-level callback into the payloads of its packets. values are the arguments of its handler.
std::vector<json> cut_callback(const HighLevelCallbackInfo &callback, std::string_view chunk_form, const json &values);

std::string get_stream_name(const FunctionInfo &function);

// The streams of a device. Clients read and write them one chunk per request.
class StreamStore {
public:
    static bool is_written_by(const FunctionInfo &function);
    static bool is_read_by(const FunctionInfo &function);
    // Returns the form of the request without the fields that describe the chunk.
    static std::string_view get_arguments_form(const FunctionInfo &function);

    // Streams are identified by the high-level function and its other arguments. Empty arguments stand for all.
    void set(const std::string &name, const Bytes &arguments, json items);
    json get(const std::string &name, const Bytes &arguments) { return streams_[{name, arguments}].items; }

    // Puts the next part of the stream into chunk, whose other fields stay unchanged. If no stream was set, source (if
    // any) creates a new one whenever a client starts reading.
    void read(const FunctionInfo &function, const Bytes &arguments, const std::function<json()> &source, json &chunk);
    // Returns the number of items in the chunk.
    size_t write(const FunctionInfo &function, const Bytes &request);

private:
    struct Stream {
        json items;
        size_t offset = 0;
        bool live = false; // from a source
    };

    std::map<std::pair<std::string, Bytes>, Stream> streams_;
};
