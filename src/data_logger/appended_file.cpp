#include "data_logger/appended_file.h"

#include <cerrno>
#include <system_error>

#include <fcntl.h>
#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

bool AppendedFile::open() {
    struct stat status{};
    if (is_open() && ::stat(path_.c_str(), &status) == 0 && std::pair(status.st_dev, status.st_ino) == identity_ &&
        (status.st_size >= size_ || !S_ISREG(status.st_mode)))
        return false;
    const int descriptor = ::open(path_.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_NONBLOCK | O_CLOEXEC, 0666);
    if (descriptor < 0 && errno != ENXIO) // ENXIO: a pipe without a reader
        throw std::system_error(errno, std::generic_category(), "Could not open " + path_);
    close();
    descriptor_ = descriptor;
    if (!is_open())
        return false;
    ::fstat(descriptor_, &status);
    identity_ = {status.st_dev, status.st_ino};
    size_ = status.st_size;
    return true;
}

bool AppendedFile::close() {
    return is_open() && ::close(std::exchange(descriptor_, -1)) == 0;
}

ssize_t AppendedFile::write(std::string_view text) {
    const ssize_t count = ::write(descriptor_, text.data(), text.size());
    if (count > 0)
        size_ += count;
    return count;
}

bool AppendedFile::wait_for_room(std::chrono::milliseconds timeout) const {
    pollfd room{descriptor_, POLLOUT, 0};
    return poll(&room, 1, int(timeout.count())) != 0;
}

bool AppendedFile::cut(size_t count) {
    struct stat status{};
    if (::fstat(descriptor_, &status) != 0 || ::ftruncate(descriptor_, status.st_size - off_t(count)) != 0)
        return false;
    size_ -= off_t(count);
    return true;
}
