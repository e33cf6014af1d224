#pragma once

#include "oxa/board/script_runner.h"

namespace oxa {

// Replaces a file as a whole, or leaves it as it was, and keeps its owner and, of its permissions, those that are
// allowed. Those given are for a new one, which is root's. Throws FileError.
void write_file(const Session &session, const ScriptRunner &scripts, const QString &path, const QByteArray &data,
                int permissions, int allowed = 07777);

// Directories go with all that is in them. What doesn't exist is no failure.
void remove_files(const ScriptRunner &scripts, const QStringList &files, const QStringList &directories = {},
                  int user = ROOT);

// For the end of a job that has failed or was stopped: nothing else would run a script there. What f throws is ignored,
// because what has failed before tells why.
void clean_up(const std::function<void()> &f);

// Makes something that there may be only once, as Session::insist(make, find) does. If the job is stopped while the
// board is late to tell of it, it is undone.
template <class Make, class Find, class Undo>
auto make_or_undo(const Session &session, Make make, Find find, Undo undo) {
    try {
        return session.insist(make, find);
    } catch (const std::exception &) {
        throw;
    } catch (...) { // what stops a job is no std::exception
        clean_up([&] {
            if (const auto made = find())
                undo(*made);
        });
        throw;
    }
}

} // namespace oxa
