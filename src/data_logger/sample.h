#pragma once

#include <string>

// One row of the output, all of it as text in UTF-8.
struct CSVData {
    std::string timestamp, name, uid, var_name, raw_data, var_unit;

    bool operator==(const CSVData &) const = default;
};

// Where samples go. A thread of its own calls these functions, one after the other. What open() throws ends this
// output, but not the run. A write() that throws is called again with the same sample.
class SampleSink {
public:
    virtual ~SampleSink() = default;

    virtual void open() {}
    virtual void write(const CSVData &sample) = 0;
    virtual void close() {}
};
