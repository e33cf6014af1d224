#pragma once

#include "oxa/board/script_runner.h"

namespace oxa {

// A temporary directory on the board, deleted by the destructor. Only its owner can access it.
class TemporaryDirectory {
public:
    TemporaryDirectory(const Session &session, const ScriptRunner &scripts, int owner);
    ~TemporaryDirectory();
    TemporaryDirectory(const TemporaryDirectory &) = delete;
    TemporaryDirectory &operator=(const TemporaryDirectory &) = delete;

    void keep() { kept_ = true; }
    // Makes scripts create their own temporary directories in this one.
    QStringList environment() const { return {"TMPDIR=" + path_}; }

private:
    void remove() const;

    const ScriptRunner scripts_;
    const QString path_;
    const int owner_; // also runs the removal, not root: programs may have put symlinks there
    bool kept_ = false;
};

} // namespace oxa
