#include "data_logger/csv_writer.h"

#include <cerrno>
#include <system_error>

#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include "data_logger/event_logger.h"

namespace fs = std::filesystem;

static constexpr std::string_view HEADER = "TIME;NAME;UID;VAR;RAW;UNIT\r\n";

static char get_last_character(const fs::path &path) {
    std::ifstream file(path, std::ios::binary);
    file.seekg(-1, std::ios::end);
    return char(file.get());
}

// Returns the device and inode numbers of the file that currently has this path, or zeros if there is none.
static std::pair<dev_t, ino_t> identify(const fs::path &path) {
    struct stat status{};
    ::stat(path.c_str(), &status);
    return {status.st_dev, status.st_ino};
}

CSVWriter::~CSVWriter() {
    if (pipe_ >= 0)
        ::close(pipe_);
}

void CSVWriter::open() {
    fs::path directory = path_.parent_path();
    if (path_.empty() || (!directory.empty() && !fs::is_directory(directory)))
        throw std::runtime_error("File Path not found! -> " + path_.string());

    std::error_code not_there;
    bool has_rows = fs::is_regular_file(path_, not_there) && fs::file_size(path_) > 0;
    is_pipe_ = fs::is_fifo(path_, not_there);
    if (is_pipe_) {
        beginning_ = HEADER;
        return; // write() looks for a reader
    }
    open_file();
    if (!has_rows)
        beginning_ = HEADER;
    else if (get_last_character(path_) != '\n')
        beginning_ = "\r\n"; // the last row is incomplete, e.g. after a power failure
    try {
        begin();
    } catch (const std::system_error &) {
        // The disk may be full. The first write() tries again, and throws if that fails.
    }
}

void CSVWriter::open_file() {
    file_.pubsetbuf(nullptr, 0);
    if (!file_.open(path_, std::ios::app | std::ios::binary))
        throw std::system_error(errno, std::generic_category(), "Could not open " + path_.string());
    identity_ = identify(path_);
}

// Waits for room in the pipe. Throws if it has no reader or stays full, since writing would block forever.
void CSVWriter::wait_for_reader() {
    constexpr int PATIENCE_MS = 10'000;
    if (pipe_ < 0)
        pipe_ = ::open(path_.c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC);
    pollfd room{pipe_, POLLOUT, 0};
    if (pipe_ < 0 || poll(&room, 1, PATIENCE_MS) != 1)
        throw std::runtime_error("Nobody reads " + path_.string());
    if (!file_.is_open())
        open_file();
}

void CSVWriter::begin() {
    if (beginning_.empty())
        return;
    append(beginning_);
    if (beginning_ == HEADER)
        EventLogger::debug("CSVWriter._write_header() - done");
    beginning_ = {};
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
    if (is_pipe_) {
        wait_for_reader();
    } else if (identify(path_) != identity_) { // moved or deleted: nobody would find new rows
        file_.close();
        open();
        EventLogger::warning(path_.string() + " was moved or deleted, and begins anew");
    }
    begin();
    row_.clear();
    for (const std::string *field :
         {&sample.timestamp, &sample.name, &sample.uid, &sample.var_name, &sample.raw_data, &sample.var_unit}) {
        append_field(row_, *field);
        row_ += field == &sample.var_unit ? "\r\n" : ";";
    }
    append(row_);
}

void CSVWriter::append(std::string_view text) {
    auto written = size_t(file_.sputn(text.data(), std::streamsize(text.size())));
    if (written == text.size())
        return;
    int error = errno;
    std::error_code ignored;
    if (written > 0) // remove the partial row: half a number would look like a number
        fs::resize_file(path_, fs::file_size(path_, ignored) - written, ignored);
    throw std::system_error(error, std::generic_category(), "Could not write to " + path_.string());
}

void CSVWriter::close() {
    std::string job = std::string("[Job:") + JOB_NAME + "] ";
    if (file_.close())
        EventLogger::debug(job + "Closed his csv_writer");
    else
        EventLogger::debug(job + "Could NOT close his csv_writer! EXIT_RETURN_VALUE=False");
}
