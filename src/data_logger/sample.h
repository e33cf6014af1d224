#pragma once

#include <string>

// A row of the output. All fields are UTF-8 texts.
struct CSVData {
    std::string timestamp, name, uid, var_name, raw_data, var_unit;

    bool operator==(const CSVData &) const = default;
};

// Output for samples. Its functions are called one at a time, on a separate thread. If open() throws, this output is
// disabled, but the run continues. If write() throws, it is called again with the same sample.
class SampleSink {
public:
    virtual ~SampleSink() = default;

    virtual void open() {}
    virtual void write(const CSVData &sample) = 0;
    virtual void close() {}
};
