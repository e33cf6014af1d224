#pragma once

#include "oxa/board/script_runner.h"

namespace oxa {

// A directory that a job needs on the board only for a while. Others than its owner can't look into it.
class TemporaryDirectory {
public:
    TemporaryDirectory(const Session &session, const ScriptRunner &scripts, int owner);
    ~TemporaryDirectory();
    TemporaryDirectory(const TemporaryDirectory &) = delete;
    TemporaryDirectory &operator=(const TemporaryDirectory &) = delete;

    void keep() { kept_ = true; }
    // For scripts, which then make their own temporary directories in this one.
    QStringList environment() const { return {"TMPDIR=" + path_}; }

private:
    void remove() const;

    const ScriptRunner scripts_;
    const QString path_;
    const int owner_; // whose rights are enough to remove it, whatever the user's programs put there meanwhile
    bool kept_ = false;
};

} // namespace oxa
