#include "simulator/oxa/files.h"

#include <fcntl.h>
#include <fstream>
#include <list>
#include <poll.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace simulated_oxa {

namespace {

constexpr size_t READ_SIZE = 62, WRITE_SIZE = 61, REPORT_SIZE = 60;
constexpr uint64_t BURST_SIZE = 50 * REPORT_SIZE;
constexpr uint64_t DEFAULT_PIPE_LENGTH = 65536;
constexpr uint32_t BOARD_USER = 1000;

int to_error_code(int error) {
    static const std::map<int, int> CODES = {
        {EINVAL, QuorbOXA::ERROR_CODE_INVALID_PARAMETER},   {ENOMEM, QuorbOXA::ERROR_CODE_NO_FREE_MEMORY},
        {ENOSPC, QuorbOXA::ERROR_CODE_NO_FREE_SPACE},       {EACCES, QuorbOXA::ERROR_CODE_ACCESS_DENIED},
        {EPERM, QuorbOXA::ERROR_CODE_ACCESS_DENIED},        {EROFS, QuorbOXA::ERROR_CODE_ACCESS_DENIED},
        {EEXIST, QuorbOXA::ERROR_CODE_ALREADY_EXISTS},      {ENOENT, QuorbOXA::ERROR_CODE_DOES_NOT_EXIST},
        {EINTR, QuorbOXA::ERROR_CODE_INTERRUPTED},          {EISDIR, QuorbOXA::ERROR_CODE_IS_DIRECTORY},
        {ENOTDIR, QuorbOXA::ERROR_CODE_NOT_A_DIRECTORY},    {EAGAIN, QuorbOXA::ERROR_CODE_WOULD_BLOCK},
        {EOVERFLOW, QuorbOXA::ERROR_CODE_OVERFLOW},         {EBADF, QuorbOXA::ERROR_CODE_BAD_FILE_DESCRIPTOR},
        {ERANGE, QuorbOXA::ERROR_CODE_OUT_OF_RANGE},        {ENAMETOOLONG, QuorbOXA::ERROR_CODE_NAME_TOO_LONG},
        {ESPIPE, QuorbOXA::ERROR_CODE_INVALID_SEEK},        {ENOTSUP, QuorbOXA::ERROR_CODE_NOT_SUPPORTED},
        {EMFILE, QuorbOXA::ERROR_CODE_TOO_MANY_OPEN_FILES}, {ENFILE, QuorbOXA::ERROR_CODE_TOO_MANY_OPEN_FILES},
    };
    auto found = CODES.find(error);
    return found == CODES.end() ? QuorbOXA::ERROR_CODE_UNKNOWN_ERROR : found->second;
}

int to_entry_type(fs::file_type type) {
    switch (type) {
    case fs::file_type::regular:
        return QuorbOXA::DIRECTORY_ENTRY_TYPE_REGULAR;
    case fs::file_type::directory:
        return QuorbOXA::DIRECTORY_ENTRY_TYPE_DIRECTORY;
    case fs::file_type::character:
        return QuorbOXA::DIRECTORY_ENTRY_TYPE_CHARACTER;
    case fs::file_type::block:
        return QuorbOXA::DIRECTORY_ENTRY_TYPE_BLOCK;
    case fs::file_type::fifo:
        return QuorbOXA::DIRECTORY_ENTRY_TYPE_FIFO;
    case fs::file_type::symlink:
        return QuorbOXA::DIRECTORY_ENTRY_TYPE_SYMLINK;
    case fs::file_type::socket:
        return QuorbOXA::DIRECTORY_ENTRY_TYPE_SOCKET;
    default:
        return QuorbOXA::DIRECTORY_ENTRY_TYPE_UNKNOWN;
    }
}

int to_open_flags(int flags) {
    const int access =
        flags & (QuorbOXA::FILE_FLAG_READ_ONLY | QuorbOXA::FILE_FLAG_WRITE_ONLY | QuorbOXA::FILE_FLAG_READ_WRITE);
    int result = O_CLOEXEC | O_NOCTTY;
    if (access == QuorbOXA::FILE_FLAG_READ_ONLY)
        result |= O_RDONLY;
    else if (access == QuorbOXA::FILE_FLAG_WRITE_ONLY)
        result |= O_WRONLY;
    else if (access == QuorbOXA::FILE_FLAG_READ_WRITE)
        result |= O_RDWR;
    else
        throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};

    static constexpr std::pair<int, int> FLAGS[] = {
        {QuorbOXA::FILE_FLAG_APPEND, O_APPEND},         {QuorbOXA::FILE_FLAG_CREATE, O_CREAT},
        {QuorbOXA::FILE_FLAG_EXCLUSIVE, O_EXCL},        {QuorbOXA::FILE_FLAG_TRUNCATE, O_TRUNC},
        {QuorbOXA::FILE_FLAG_NON_BLOCKING, O_NONBLOCK},
    };
    for (auto [flag, open_flag] : FLAGS) {
        if (flags & flag)
            result |= open_flag;
    }
    return result;
}

// Prefers a RAM disk if it has enough space, because tests create and remove many boards.
fs::path find_place_for_folder() {
    constexpr uint64_t ENOUGH = 1 << 30;
    struct statvfs memory{};
    if (::statvfs("/dev/shm", &memory) == 0 && !(memory.f_flag & ST_NOEXEC) &&
        memory.f_bavail * memory.f_frsize > ENOUGH)
        return "/dev/shm";
    return fs::temp_directory_path();
}

} // namespace

void fail_with_errno() {
    throw Failure{to_error_code(errno)};
}

File::~File() {
    if (read_end >= 0)
        ::close(read_end);
    if (write_end >= 0 && write_end != read_end)
        ::close(write_end);
    if (temporary)
        ::unlink(path.c_str());
}

int File::file_type() const {
    if (is_pipe())
        return QuorbOXA::FILE_TYPE_PIPE;
    // Both enumerations of types begin with the same values.
    return to_entry_type(fs::status("/proc/self/fd/" + std::to_string(read_end)).type());
}

void Directory::rewind() {
    std::error_code error;
    entries.assign(fs::directory_iterator(path, error), fs::directory_iterator());
    std::sort(entries.begin(), entries.end());
    next = 0;
}

Files::Files(SimulatedDevice &device, ObjectTable &objects) : device_(device), objects_(objects) {
    std::string name = find_place_for_folder() / "oxa-quorb-XXXXXX";
    if (!::mkdtemp(name.data()))
        throw std::system_error(errno, std::generic_category(), name);
    root_ = name;
}

Files::~Files() {
    std::error_code ignored;
    fs::remove_all(root_, ignored);
}

fs::path Files::find(const std::string &name) const {
    if (!name.starts_with('/'))
        throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};
    if (name == "/dev/null")
        return name;
    const fs::path whole = name;
    std::list<fs::path> rest(whole.begin(), whole.end());
    fs::path place = "/"; // with all symlinks resolved
    for (int links = 0; !rest.empty();) {
        const fs::path part = rest.front();
        rest.pop_front();
        if (part == ".." || part == "." || part.empty() || part == "/") {
            place = part == ".." ? place.parent_path() : place;
            continue;
        }
        const fs::path here = root_ / (place / part).relative_path();
        std::error_code none;
        if (!fs::is_symlink(here, none)) {
            place /= part;
            continue;
        }
        if (++links > 40)
            throw Failure{QuorbOXA::ERROR_CODE_UNKNOWN_ERROR};
        const fs::path target = fs::read_symlink(here, none);
        if (target.is_absolute())
            place = "/";
        rest.insert(rest.begin(), target.begin(), target.end());
    }
    return root_ / place.relative_path();
}

void Files::set_owner(const fs::path &path, int permissions, uint32_t uid, uint32_t gid) {
    struct stat status{};
    ::chmod(path.c_str(), mode_t(permissions | 0600)); // so that the simulator can still write it
    if (::stat(path.c_str(), &status) == 0)
        owners_[path] = {status.st_ino, int(status.st_mode), permissions, uid, gid};
}

Files::Information Files::get_owner(const fs::path &path) const {
    struct stat status{};
    ::stat(path.c_str(), &status);
    const bool is_users = path.native().starts_with((root_ / "home/qn").native());
    const uint32_t user = is_users ? BOARD_USER : 0;
    Information information{int(status.st_mode) & 07777, user, user};
    if (auto found = owners_.find(path); found != owners_.end() && found->second.inode == status.st_ino) {
        const Owner &owner = found->second;
        information.uid = owner.uid;
        information.gid = owner.gid;
        if (owner.mode == int(status.st_mode)) // else a script has changed it
            information.permissions = owner.permissions;
    }
    return information;
}

void Files::put(const std::string &name, const std::string &content, int permissions, uint32_t uid, uint32_t gid) {
    const fs::path path = find(name);
    fs::create_directories(path.parent_path());
    std::ofstream file(path, std::ios::binary);
    if (!file.write(content.data(), std::streamsize(content.size())).flush())
        throw std::runtime_error("Could not write " + path.string());
    set_owner(path, permissions, uid, gid);
}

// Lets clients also open the host's time zone files, which programs on the board see in their sandbox.
static fs::path find_to_open(const Files &files, const std::string &name, int flags) {
    const fs::path whole = name;
    const bool follows = !(flags & (QuorbOXA::FILE_FLAG_EXCLUSIVE | QuorbOXA::FILE_FLAG_REPLACE)); // a final symlink
    const fs::path path = follows ? files.find(name) : files.find(whole.parent_path()) / whole.filename();
    const fs::path place = "/" / path.lexically_relative(files.root());
    const bool is_zone = flags & QuorbOXA::FILE_FLAG_READ_ONLY && place.native().starts_with("/usr/share/zoneinfo/");
    return is_zone && !fs::exists(path) ? place : path;
}

std::shared_ptr<File> Files::open(Locked<String> name, int flags, int permissions, uint32_t uid, uint32_t gid) {
    const fs::path path = find_to_open(*this, name->content, flags);
    if (flags & QuorbOXA::FILE_FLAG_REPLACE && (fs::is_regular_file(path) || fs::is_symlink(path)))
        fs::remove(path);
    const bool is_new = !fs::exists(path);
    const int descriptor = ::open(path.c_str(), to_open_flags(flags), permissions | 0600);
    if (descriptor < 0)
        fail_with_errno();

    auto file = objects_.make<File>();
    file->name = std::move(name);
    file->path = path;
    file->flags = uint32_t(flags);
    file->read_end = file->write_end = descriptor;
    file->may_read = file->may_write = flags & QuorbOXA::FILE_FLAG_NON_BLOCKING;
    if (fs::is_directory(path))
        throw Failure{QuorbOXA::ERROR_CODE_IS_DIRECTORY};
    file->temporary = flags & QuorbOXA::FILE_FLAG_TEMPORARY;
    if (is_new)
        set_owner(path, permissions, uid, gid);
    return file;
}

std::shared_ptr<File> Files::create_pipe(uint32_t flags, uint64_t length) {
    int ends[2];
    if (::pipe2(ends, O_CLOEXEC) != 0)
        fail_with_errno();
    auto file = objects_.make<File>();
    file->read_end = ends[0];
    file->write_end = ends[1];
    file->flags = flags;
    file->pipe_length = length == 0 ? DEFAULT_PIPE_LENGTH : length;
    file->may_read = flags & QuorbOXA::PIPE_FLAG_NON_BLOCKING_READ;
    file->may_write = flags & QuorbOXA::PIPE_FLAG_NON_BLOCKING_WRITE;
    if (file->pipe_length > INT_MAX)
        throw Failure{QuorbOXA::ERROR_CODE_NO_FREE_MEMORY};
    ::fcntl(ends[1], F_SETPIPE_SZ, int(file->pipe_length));
    if (file->may_read)
        ::fcntl(ends[0], F_SETFL, O_NONBLOCK);
    if (file->may_write)
        ::fcntl(ends[1], F_SETFL, O_NONBLOCK);
    return file;
}

void Files::create_directory(const std::string &name, int flags, int permissions, uint32_t uid, uint32_t gid) {
    const fs::path path = find(name);
    if (fs::is_directory(path) && !(flags & QuorbOXA::DIRECTORY_FLAG_EXCLUSIVE))
        return;
    if (flags & QuorbOXA::DIRECTORY_FLAG_RECURSIVE && !fs::exists(path.parent_path()))
        create_directory(fs::path(name).parent_path(), flags, permissions, uid, gid);
    if (::mkdir(path.c_str(), 0700) != 0)
        fail_with_errno();
    set_owner(path, permissions, uid, gid);
}

Values Files::describe(const File &file, int session) {
    if (file.is_pipe())
        return {file.file_type(), 0, file.flags, 0, 0, 0, file.pipe_length, 0, 0, 0};
    struct stat status{};
    ::fstat(file.read_end, &status);
    const Information owner = get_owner(file.path);
    return {file.file_type(), objects_.hand_out(session, file.name.get()),
            file.flags,       owner.permissions,
            owner.uid,        owner.gid,
            status.st_size,   status.st_atime,
            status.st_mtime,  status.st_ctime};
}

Bytes Files::read(File &file, size_t length) {
    if (!file.may_read)
        throw Failure{QuorbOXA::ERROR_CODE_NOT_SUPPORTED};
    Bytes data(length);
    const ssize_t size = ::read(file.read_end, data.data(), length);
    if (size < 0 && errno != EAGAIN) // an empty pipe is no error
        fail_with_errno();
    data.resize(size_t(std::max<ssize_t>(size, 0)));
    return data;
}

int Files::write(File &file, const json &arguments) {
    const auto data = arguments["buffer"].get<Bytes>();
    const size_t length = arguments["length_to_write"];
    if (length > WRITE_SIZE)
        throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};
    if (!file.may_write)
        throw Failure{QuorbOXA::ERROR_CODE_NOT_SUPPORTED};
    const int64_t room = file.is_pipe() ? INT64_MAX : free_space_;
    if (length > 0 && room <= 0)
        throw Failure{QuorbOXA::ERROR_CODE_NO_FREE_SPACE};
    const ssize_t written = ::write(file.write_end, data.data(), std::min(length, size_t(room)));
    if (written < 0)
        fail_with_errno();
    if (!file.is_pipe())
        free_space_ -= written;
    return int(written);
}

void Files::report_read(const File &file, int code, const Bytes &data) {
    device_.callback("CALLBACK_ASYNC_FILE_READ", {file.id, code, data, data.size()});
}

void Files::start_reading(const std::shared_ptr<File> &file, uint64_t length) {
    if (file->reading)
        throw Failure{QuorbOXA::ERROR_CODE_INVALID_OPERATION};
    if (!file->may_read)
        throw Failure{QuorbOXA::ERROR_CODE_NOT_SUPPORTED};
    file->reading = true;
    file->left_to_read = length;
    if (read_pause_ == 0ms)
        read_burst(file);
    else
        read_burst_later(file);
}

void Files::read_burst_later(const std::shared_ptr<File> &file) {
    device_.after("read " + std::to_string(file->id), read_pause_, [this, weak = std::weak_ptr(file)] {
        if (auto file = weak.lock(); file && file->reading)
            read_burst(file);
    });
}

void Files::read_burst(const std::shared_ptr<File> &file) {
    const uint64_t end = file->left_to_read - std::min(file->left_to_read, BURST_SIZE);
    do {
        int code = QuorbOXA::ERROR_CODE_SUCCESS;
        Bytes data;
        try {
            data = read(*file, std::min<uint64_t>(file->left_to_read, REPORT_SIZE));
        } catch (const Failure &failure) {
            code = failure.code;
        }
        file->left_to_read -= data.size();
        file->reading = !data.empty() && file->left_to_read > 0;
        report_read(*file, code, data);
    } while (file->reading && file->left_to_read > end);
    if (file->reading)
        read_burst_later(file);
}

void Files::watch_events() {
    for (const AnyObject &object : objects_.objects()) {
        auto file = std::dynamic_pointer_cast<File>(object);
        if (!file || file->events == 0)
            continue;
        pollfd ends[] = {{file->read_end, POLLIN, 0}, {file->write_end, POLLOUT, 0}};
        ::poll(ends, 2, 0);
        const int events = file->events & ((ends[0].revents & POLLIN ? QuorbOXA::FILE_EVENT_READABLE : 0) |
                                           (ends[1].revents & POLLOUT ? QuorbOXA::FILE_EVENT_WRITABLE : 0));
        if (events & ~std::exchange(file->last_events, events))
            device_.callback("CALLBACK_FILE_EVENTS_OCCURRED", {file->id, events});
    }
}

void Files::answer(Functions &functions) {
    auto file = [this](const json &arguments) { return objects_.find<File>(arguments["file_id"]); };
    auto name = [this](const json &arguments) { return objects_.find<String>(arguments["name_string_id"]); };
    auto directory = [this](const json &arguments) { return objects_.find<Directory>(arguments["directory_id"]); };

    functions.on("open_file", [=, this](const json &a) -> Values {
        return {objects_.hand_out(a["session_id"], open(name(a), a["flags"], a["permissions"], a["uid"], a["gid"]))};
    });
    functions.on("create_pipe", [=, this](const json &a) -> Values {
        return {objects_.hand_out(a["session_id"], create_pipe(a["flags"], a["length"]))};
    });
    functions.on("get_file_info", [=, this](const json &a) { return describe(*file(a), a["session_id"]); });

    functions.on("read_file", [=, this](const json &a) -> Values {
        const size_t length = a["length_to_read"];
        if (length > READ_SIZE)
            throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};
        const Bytes data = read(*file(a), length);
        return {data, data.size()};
    });
    functions.on(
        "read_file_async", [=, this](const json &a) { start_reading(file(a), a["length_to_read"]); },
        [this](const json &a, int code) {
            device_.callback("CALLBACK_ASYNC_FILE_READ", {a["file_id"], code, Bytes(), 0});
        });
    functions.on("abort_async_file_read", [=, this](const json &a) {
        auto reader = file(a);
        if (!std::exchange(reader->reading, false))
            throw Failure{QuorbOXA::ERROR_CODE_INVALID_OPERATION};
        after_answer(device_, [this, reader] { report_read(*reader, QuorbOXA::ERROR_CODE_OPERATION_ABORTED); });
    });

    functions.on("write_file", [=, this](const json &a) -> Values { return {write(*file(a), a)}; });
    functions.on("write_file_unchecked", [=, this](const json &a) { write(*file(a), a); });
    functions.on(
        "write_file_async",
        [=, this](const json &a) {
            const int written = write(*file(a), a);
            device_.callback("CALLBACK_ASYNC_FILE_WRITE", {a["file_id"], QuorbOXA::ERROR_CODE_SUCCESS, written});
        },
        [this](const json &a, int code) { device_.callback("CALLBACK_ASYNC_FILE_WRITE", {a["file_id"], code, 0}); });

    auto seek = [](const File &file, int64_t offset, int origin) -> Values {
        static constexpr int ORIGINS[] = {SEEK_SET, SEEK_CUR, SEEK_END};
        if (origin > 2)
            throw Failure{QuorbOXA::ERROR_CODE_INVALID_PARAMETER};
        const off_t position = ::lseek(file.read_end, offset, ORIGINS[origin]);
        if (position < 0)
            fail_with_errno();
        return {position};
    };
    functions.on("set_file_position", [=](const json &a) { return seek(*file(a), a["offset"], a["origin"]); });
    functions.on("get_file_position", [=](const json &a) { return seek(*file(a), 0, QuorbOXA::FILE_ORIGIN_CURRENT); });
    functions.on("set_file_events", [=, this](const json &a) {
        auto watched = file(a);
        watched->events = a["events"];
        watched->last_events = 0;
        device_.every("file events", 20ms, [this] { watch_events(); });
    });
    functions.on("get_file_events", [=](const json &a) -> Values { return {file(a)->events}; });

    functions.on("open_directory", [=, this](const json &a) -> Values {
        auto path = name(a);
        const fs::path place = find(path->content);
        if (!fs::exists(place))
            throw Failure{QuorbOXA::ERROR_CODE_DOES_NOT_EXIST};
        if (!fs::is_directory(place))
            throw Failure{QuorbOXA::ERROR_CODE_NOT_A_DIRECTORY};
        return {objects_.hand_out(a["session_id"], objects_.make<Directory>(path, place))};
    });
    functions.on("get_directory_name", [=, this](const json &a) -> Values {
        return {objects_.hand_out(a["session_id"], directory(a)->name.get())};
    });
    functions.on("get_next_directory_entry", [=, this](const json &a) -> Values {
        auto open = directory(a);
        if (open->next == open->entries.size())
            throw Failure{QuorbOXA::ERROR_CODE_NO_MORE_DATA};
        const fs::directory_entry &entry = open->entries[open->next++];
        auto entry_name = objects_.make<String>(entry.path().filename());
        return {objects_.hand_out(a["session_id"], entry_name), to_entry_type(entry.symlink_status().type())};
    });
    functions.on("rewind_directory", [=](const json &a) { directory(a)->rewind(); });
    functions.on("create_directory", [=, this](const json &a) {
        create_directory(name(a)->content, a["flags"], a["permissions"], a["uid"], a["gid"]);
    });
}

} // namespace simulated_oxa
