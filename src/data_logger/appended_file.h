#pragma once

#include <chrono>
#include <string>
#include <string_view>
#include <utility>

#include <sys/types.h>

// File or pipe to which rows or messages are appended. Doesn't block if a pipe is full or has no reader.
class AppendedFile {
public:
    explicit AppendedFile(const std::string &path) : path_(path) {}
    ~AppendedFile() { close(); }
    AppendedFile(const AppendedFile &) = delete;
    AppendedFile &operator=(const AppendedFile &) = delete;

    // Opens the path, unless it already leads to the open file: another program, such as logrotate, may have moved,
    // deleted or truncated that file. Returns whether the path was opened. A pipe stays closed while it has no reader.
    // Throws std::system_error on failure.
    bool open();
    bool is_open() const { return descriptor_ >= 0; }
    bool close(); // returns false on failure, or if it wasn't open

    // Returns the number of bytes written, or -1 with the reason in errno. EAGAIN means that a pipe is full.
    ssize_t write(std::string_view text);
    // Returns false if a pipe stays full.
    bool wait_for_room(std::chrono::milliseconds timeout) const;
    // Removes the last bytes. Returns false if that isn't possible, as for a pipe.
    bool cut(size_t count);

    const std::string &path() const { return path_; }

private:
    const std::string path_;
    int descriptor_ = -1;
    std::pair<dev_t, ino_t> identity_; // device and inode numbers of the open file
    off_t size_ = 0;
};
