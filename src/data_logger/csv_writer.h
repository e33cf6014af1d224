#pragma once

#include <filesystem>
#include <fstream>
#include <string_view>
#include <utility>

#include <sys/types.h>

#include "data_logger/sample.h"

// Appends samples to a CSV file. Each row is in the file when write() returns.
class CSVWriter : public SampleSink {
public:
    static constexpr const char *JOB_NAME = "CSV-Writer";

    explicit CSVWriter(const std::string &file_path) : path_(file_path) {}
    ~CSVWriter() override;

    // Existing rows are kept. open() and write() throw std::runtime_error if samples can't be written.
    void open() override;
    void write(const CSVData &sample) override;
    void close() override;

private:
    void open_file();
    void wait_for_reader();
    void begin(); // writes the header or line break that is missing before the next row
    void append(std::string_view text);

    const std::filesystem::path path_;
    std::filebuf file_;
    std::pair<dev_t, ino_t> identity_; // device and inode numbers of the open file
    bool is_pipe_ = false;
    int pipe_ = -1; // only polled for room; rows are written to file_
    std::string_view beginning_;
    std::string row_; // reused to avoid allocations
};
