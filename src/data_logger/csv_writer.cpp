#include "data_logger/csv_writer.h"

#include <cerrno>
#include <filesystem>
#include <fstream>
#include <system_error>

#include "data_logger/event_logger.h"

namespace fs = std::filesystem;

static constexpr std::string_view HEADER = "TIME;NAME;UID;VAR;RAW;UNIT\r\n";

static char get_last_character(const fs::path &path) {
    std::ifstream file(path, std::ios::binary);
    file.seekg(-1, std::ios::end);
    return char(file.get());
}

void CSVWriter::open() {
    const fs::path path = file_.path(), directory = path.parent_path();
    if (path.empty() || (!directory.empty() && !fs::is_directory(directory)))
        throw std::runtime_error("File Path not found! -> " + path.string());

    std::error_code not_there;
    if (fs::is_fifo(path, not_there))
        return; // write() looks for a reader
    open_file();
    try {
        append_row();
    } catch (const std::system_error &) {
        // The disk may be full. The first write() tries again, and throws if that fails.
    }
}

// Opens the file unless it is open, and begins row_ with what is missing before the next row.
void CSVWriter::open_file() {
    const bool was_open = file_.is_open();
    if (!file_.open()) {
        if (!file_.is_open())
            fail_without_reader();
        return;
    }
    if (was_open)
        EventLogger::warning("Reopened " + file_.path() + ", since it was moved, deleted or truncated");
    has_sample_ = false;
    std::error_code not_a_file;
    const auto size = fs::file_size(file_.path(), not_a_file);
    if (not_a_file || size == 0)
        row_ = HEADER;
    else if (get_last_character(file_.path()) != '\n')
        row_ = "\r\n"; // the last row is incomplete, e.g. after a power failure
    else
        row_.clear();
}

static void append_field(std::string &row, std::string_view field) {
    if (field.find_first_of(";\"\r\n") == std::string_view::npos) {
        row += field;
        return;
    }
    row += '"';
    for (char character : field)
        row.append(character == '"' ? 2 : 1, character);
    row += '"';
}

void CSVWriter::write(const CSVData &sample) {
    open_file();
    if (!std::exchange(has_sample_, true)) {
        for (const std::string *field :
             {&sample.timestamp, &sample.name, &sample.uid, &sample.var_name, &sample.raw_data, &sample.var_unit}) {
            append_field(row_, *field);
            row_ += field == &sample.var_unit ? "\r\n" : ";";
        }
    }
    append_row();
}

// Writes row_. On failure, a file is left as it was, since half a number would look like a number. What a pipe has
// already taken can't be undone, so the next call writes the rest.
void CSVWriter::append_row() {
    const bool has_header = row_.starts_with(HEADER);
    size_t written = 0;
    int error = 0;
    while (written < row_.size() && error == 0) {
        const ssize_t count = file_.write(std::string_view(row_).substr(written));
        if (count >= 0)
            written += size_t(count);
        else if (errno != EAGAIN)
            error = errno;
        else if (!file_.wait_for_room(reader_timeout_))
            error = ETIMEDOUT;
    }
    if (error == 0) {
        if (has_header)
            EventLogger::debug("CSVWriter._write_header() - done");
        row_.clear();
        has_sample_ = false;
        return;
    }
    if (written > 0 && !file_.cut(written))
        row_.erase(0, written);
    if (error == ETIMEDOUT)
        fail_without_reader();
    throw std::system_error(error, std::generic_category(), "Could not write to " + file_.path());
}

void CSVWriter::fail_without_reader() const {
    throw std::runtime_error("No program reads from " + file_.path());
}

void CSVWriter::close() {
    std::string job = std::string("[Job:") + JOB_NAME + "] ";
    if (file_.close())
        EventLogger::debug(job + "Closed his csv_writer");
    else
        EventLogger::debug(job + "Could NOT close his csv_writer! EXIT_RETURN_VALUE=False");
}
