#pragma once

#include "simulator/oxa/functions.h"

#include <filesystem>

namespace simulated_oxa {

namespace fs = std::filesystem;

// An open file, or a pipe.
class File : public Object {
public:
    File() = default;
    ~File() override;

    int type() const override { return QuorbOXA::OBJECT_TYPE_FILE; }
    std::string text() const override { return name ? name->content : "pipe"; }

    bool is_pipe() const { return !name; }
    int file_type() const;

    Locked<String> name; // null for a pipe
    fs::path path;       // on the host
    uint32_t flags = 0;
    uint64_t pipe_length = 0;
    int read_end = -1, write_end = -1;        // file descriptors; the same one for a file
    bool may_read = false, may_write = false; // by clients; only if non-blocking
    bool temporary = false;
    int events = 0, last_events = 0; // requested by the client; active at the last check

    uint64_t left_to_read = 0; // by an asynchronous read
    bool reading = false;
};

class Directory : public Object {
public:
    Directory(Locked<String> name, fs::path path) : name(std::move(name)), path(std::move(path)) { rewind(); }

    int type() const override { return QuorbOXA::OBJECT_TYPE_DIRECTORY; }
    std::string text() const override { return name->content; }

    void rewind();

    Locked<String> name;
    fs::path path;
    std::vector<fs::directory_entry> entries;
    size_t next = 0;
};

// The folder that serves as the board's "/", and the functions for its files and directories.
class Files {
public:
    Files(SimulatedDevice &device, ObjectTable &objects);
    ~Files(); // removes the folder

    void answer(Functions &functions);

    const fs::path &root() const { return root_; }
    // Returns the host path of a path on the board. Symlinks can't lead out of the folder. Throws for relative paths.
    fs::path find(const std::string &name) const;

    std::shared_ptr<File> open(Locked<String> name, int flags, int permissions, uint32_t uid, uint32_t gid);
    std::shared_ptr<File> create_pipe(uint32_t flags, uint64_t length);
    void create_directory(const std::string &name, int flags, int permissions, uint32_t uid, uint32_t gid);
    void put(const std::string &name, const std::string &content, int permissions, uint32_t uid = 0, uint32_t gid = 0);

    void set_free_space(int64_t bytes) { free_space_ = bytes; }
    void set_read_pause(milliseconds pause) { read_pause_ = pause; }

private:
    // The simulator runs without root rights, so it only records what the board's own file system would store.
    struct Owner {
        uint64_t inode;
        int mode, permissions;
        uint32_t uid, gid;
    };
    struct Information {
        int permissions;
        uint32_t uid, gid;
    };

    void set_owner(const fs::path &path, int permissions, uint32_t uid, uint32_t gid);
    Information get_owner(const fs::path &path) const;

    Values describe(const File &file, int session);
    Bytes read(File &file, size_t length);
    int write(File &file, const json &arguments);
    void start_reading(const std::shared_ptr<File> &file, uint64_t length);
    void read_burst(const std::shared_ptr<File> &file);
    void read_burst_later(const std::shared_ptr<File> &file);
    void report_read(const File &file, int code, const Bytes &data = {});
    void watch_events();

    SimulatedDevice &device_;
    ObjectTable &objects_;
    fs::path root_;
    std::map<fs::path, Owner> owners_;
    int64_t free_space_ = INT64_MAX;
    milliseconds read_pause_{0};
};

[[noreturn]] void fail_with_errno();

} // namespace simulated_oxa
