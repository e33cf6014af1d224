#include "simulator/streams.h"

namespace {

// Names of the fields that describe a chunk.
struct ChunkForm {
    std::string length, offset, data; // streams of fixed length have no length field
    size_t size = 0;                  // in items
    bool is_text = false;

    explicit ChunkForm(std::string_view form) {
        while (!form.empty()) {
            PayloadField field = take_field(form);
            if (field.name.ends_with("_length")) {
                length = field.name;
            } else if (field.name.ends_with("_chunk_offset")) {
                offset = field.name;
            } else if (field.name.ends_with("_chunk_data")) {
                data = field.name;
                size = size_t(field.count);
                is_text = field.type == 'c';
            }
        }
    }
};

// Returns the name of the function that reads what this one writes.
std::string get_reader_name(std::string name) {
    if (name.starts_with("set_"))
        return name.replace(0, 4, "get_");
    if (size_t found = name.find("write_"); found != name.npos)
        return name.replace(found, 6, "read_");
    return name;
}

std::vector<std::string_view> split(std::string_view words) {
    std::vector<std::string_view> result;
    while (!words.empty()) {
        result.push_back(words.substr(0, words.find(' ')));
        words.remove_prefix(std::min(words.size(), result.back().size() + 1));
    }
    return result;
}

} // namespace

std::string get_stream_name(const FunctionInfo &function) {
    return std::string(function.name.substr(0, function.name.rfind("_low_level")));
}

size_t stream_length(const json &items) {
    return items.is_string() ? items.get_ref<const std::string &>().size() : items.size();
}

json stream_slice(const json &items, size_t begin, size_t size) {
    if (items.is_string())
        return items.get_ref<const std::string &>().substr(begin, size);
    size_t end = std::min(begin + size, items.size());
    return json::array_t(items.begin() + std::ptrdiff_t(begin), items.begin() + std::ptrdiff_t(end));
}

std::vector<json> cut_callback(const HighLevelCallbackInfo &callback, std::string_view chunk_form, const json &values) {
    auto roles = split(callback.roles);
    size_t chunk_size = 0;
    for (std::string_view role : roles) {
        PayloadField field = take_field(chunk_form);
        if (role == "data")
            chunk_size = size_t(field.count);
    }

    // values contains the data and the fields with the role "pass", or only the data if there are no such fields.
    json arguments = std::count(roles.begin(), roles.end(), "pass") == 0 ? json::array({values}) : values;
    auto passed_before = std::count(roles.begin(), std::find(roles.begin(), roles.end(), "data"), "pass");
    const json &items = arguments.at(size_t(passed_before));

    std::vector<json> chunks;
    size_t offset = 0;
    do {
        json chunk = json::array();
        size_t next_argument = 0;
        for (std::string_view role : roles) {
            if (role == "length") {
                chunk.push_back(stream_length(items));
            } else if (role == "offset") {
                chunk.push_back(offset);
            } else {
                const json &argument = arguments.at(next_argument++);
                chunk.push_back(role == "data" ? stream_slice(argument, offset, chunk_size) : argument);
            }
        }
        chunks.push_back(std::move(chunk));
        offset += chunk_size;
    } while (offset < stream_length(items));
    return chunks;
}

bool StreamStore::is_written_by(const FunctionInfo &function) {
    return function.request.find("_chunk_data:") != std::string_view::npos;
}

bool StreamStore::is_read_by(const FunctionInfo &function) {
    return function.response.find("_chunk_data:") != std::string_view::npos;
}

std::string_view StreamStore::get_arguments_form(const FunctionInfo &function) {
    std::string_view rest = function.request;
    while (!rest.empty()) {
        size_t begin = function.request.size() - rest.size();
        std::string_view name = take_field(rest).name;
        if (is_written_by(function) && name.ends_with("_length"))
            return function.request.substr(0, begin);
    }
    return function.request;
}

void StreamStore::set(const std::string &name, const Bytes &arguments, json items) {
    if (arguments.empty())
        std::erase_if(streams_, [&](const auto &stream) { return stream.first.first == name; });
    streams_[{name, arguments}] = {std::move(items)};
}

void StreamStore::read(const FunctionInfo &function, const Bytes &arguments, const std::function<json()> &source,
                       json &chunk) {
    ChunkForm form(function.response);
    auto found = streams_.find({get_stream_name(function), arguments});
    if (found == streams_.end())
        found = streams_.find({get_stream_name(function), {}});
    if (source && (found == streams_.end() || (found->second.live && found->second.offset == 0)))
        found = streams_.insert_or_assign({get_stream_name(function), arguments}, Stream{source(), 0, true}).first;
    if (found == streams_.end() || stream_length(found->second.items) == 0) {
        chunk[form.offset] = form.length.empty() ? 65535 : 0; // 65535 means that no data is ready
        return;
    }

    Stream &stream = found->second;
    if (!form.length.empty())
        chunk[form.length] = stream_length(stream.items);
    chunk[form.offset] = stream.offset;
    chunk[form.data] = stream_slice(stream.items, stream.offset, form.size);
    stream.offset += form.size;
    if (stream.offset >= stream_length(stream.items))
        stream.offset = 0;
}

size_t StreamStore::write(const FunctionInfo &function, const Bytes &request) {
    ChunkForm form(function.request);
    json chunk = payload_to_json(request, function.request);
    size_t length = chunk[form.length], offset = chunk[form.offset];
    json part = stream_slice(chunk[form.data], 0, std::min(form.size, length - std::min(offset, length)));

    Bytes arguments(request.begin(), request.begin() + payload_size(get_arguments_form(function)));
    std::string name = get_stream_name(function);
    json &items = streams_[{name, arguments}].items;
    if (offset == 0 || items.is_null())
        items = form.is_text ? json("") : json::array();
    if (form.is_text)
        items.get_ref<std::string &>() += part.get_ref<std::string &>();
    else
        items.insert(items.end(), part.begin(), part.end());
    if (stream_length(items) >= length)
        set(get_reader_name(name), arguments, items);
    return stream_length(part);
}
