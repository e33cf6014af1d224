#pragma once

#include "bindings/device_class.h"
#include "simulator/packet_server.h"
#include "simulator/payload_json.h"

// Sequences that are longer than a packet: arrays, or texts when they consist of characters.
size_t stream_length(const json &items);
json stream_slice(const json &items, size_t begin, size_t size);

// A high-level callback as the payloads that carry it. The values are those that its handler gets.
std::vector<json> cut_callback(const HighLevelCallbackInfo &callback, std::string_view chunk_form, const json &values);

std::string get_stream_name(const FunctionInfo &function);

// What a device holds of the sequences that clients read and write, one chunk per request.
class StreamStore {
public:
    static bool is_written_by(const FunctionInfo &function);
    static bool is_read_by(const FunctionInfo &function);
    // The request without the fields that describe the chunk.
    static std::string_view get_arguments_form(const FunctionInfo &function);

    // Sequences go by the name of the high-level method and its other arguments. No arguments stand for all.
    void set(const std::string &name, const Bytes &arguments, json items);
    json get(const std::string &name, const Bytes &arguments) { return streams_[{name, arguments}].items; }

    // Fills the next chunk in. Its other fields stay as they are. Where no sequence was set, the source, if there is
    // one, makes a new one for each reading that begins.
    void read(const FunctionInfo &function, const Bytes &arguments, const std::function<json()> &source, json &chunk);
    // Returns how many items the chunk had.
    size_t write(const FunctionInfo &function, const Bytes &request);

private:
    struct Stream {
        json items;
        size_t offset = 0;
        bool live = false; // from a source
    };

    std::map<std::pair<std::string, Bytes>, Stream> streams_;
};
