#include "oxa/board/file_changes.h"

#include <algorithm>

#include "oxa/board/clean_up.h"

namespace oxa {

void write_file(const Session &session, const ScriptRunner &scripts, const QString &path, const QByteArray &data,
                int permissions, int allowed) {
    const QString draft = path + ".new";
    try {
        write_draft(session, draft, data);
        try {
            scripts.run("replace_file", {path, QString::number(permissions), QString::number(allowed)});
        } catch (const std::exception &reason) {
            throw FileError("writing", reason);
        }
    } catch (...) {
        clean_up([&] {
            write_draft(session, draft, {}); // frees space first: a full card has no room for the script
            remove_files(scripts, {draft});
        });
        throw;
    }
}

static QString to_json(const QStringList &texts) {
    auto json = nlohmann::json::array();
    for (const QString &text : texts)
        json += text.toStdString();
    return QString::fromStdString(json.dump());
}

void remove_files(const ScriptRunner &scripts, const QStringList &files, const QStringList &directories, int user) {
    constexpr int BATCH = 200; // keeps arguments below the board's limit of 128 KiB
    for (int done = 0; done < std::max(files.size(), directories.size()); done += BATCH)
        scripts.run("delete", {to_json(files.mid(done, BATCH)), to_json(directories.mid(done, BATCH))}, {.user = user});
}

} // namespace oxa
