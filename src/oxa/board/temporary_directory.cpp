#include "oxa/board/temporary_directory.h"

#include <QUuid>

#include "oxa/board/file_changes.h"

namespace oxa {

TemporaryDirectory::TemporaryDirectory(const Session &session, const ScriptRunner &scripts, int owner)
    : scripts_(scripts), path_("/tmp/quorbv-" + QUuid::createUuid().toString(QUuid::Id128)) {
    try {
        create_directory(session, path_, 0755, owner, QuorbOXA::DIRECTORY_FLAG_EXCLUSIVE);
    } catch (...) {
        remove(); // perhaps only the answer was lost
        throw;
    }
}

TemporaryDirectory::~TemporaryDirectory() {
    if (!kept_)
        remove();
}

void TemporaryDirectory::remove() const {
    clean_up([this] { remove_files(scripts_, {}, {path_}); });
}

} // namespace oxa
