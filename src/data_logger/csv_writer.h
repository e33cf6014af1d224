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

    // Rows that are there already stay. open() and write() throw std::runtime_error when the file can't take samples.
    void open() override;
    void write(const CSVData &sample) override;
    void close() override;

private:
    void open_file();
    void wait_for_reader();
    void begin(); // writes what still has to stand before the next row
    void append(std::string_view text);

    const std::filesystem::path path_;
    std::filebuf file_;
    std::pair<dev_t, ino_t> identity_; // of the file
    bool is_pipe_ = false;
    int pipe_ = -1; // tells whether there is room
    std::string_view beginning_;
    std::string row_; // keeps its memory
};
