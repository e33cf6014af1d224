#pragma once

#include <chrono>
#include <string>

#include "data_logger/appended_file.h"
#include "data_logger/sample.h"

// Appends samples to a CSV file or a pipe. Each row is written when write() returns. If another program moves or
// deletes the file, the next row begins a new one.
class CSVWriter : public SampleSink {
public:
    static constexpr const char *JOB_NAME = "CSV-Writer";

    // write() throws if the reader of a pipe pauses for longer than reader_timeout.
    explicit CSVWriter(const std::string &file_path,
                       std::chrono::milliseconds reader_timeout = std::chrono::seconds(10))
        : file_(file_path), reader_timeout_(reader_timeout) {}

    // Existing rows are kept. open() and write() throw std::runtime_error if samples can't be written.
    void open() override;
    void write(const CSVData &sample) override;
    void close() override;

private:
    void open_file();
    void append_row();
    [[noreturn]] void fail_without_reader() const;

    AppendedFile file_;
    const std::chrono::milliseconds reader_timeout_;
    std::string row_;         // what has to be written next; may begin with a header or a missing line break
    bool has_sample_ = false; // row_ already has the sample whose write() has failed, or the rest of it
};
