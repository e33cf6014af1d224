#include "oxa/board/temporary_directory.h"

#include <QUuid>

#include "oxa/board/clean_up.h"
#include "oxa/board/file_changes.h"

namespace oxa {

TemporaryDirectory::TemporaryDirectory(const Session &session, const ScriptRunner &scripts, int owner)
    : scripts_(scripts), path_("/tmp/quorbv-" + QUuid::createUuid().toString(QUuid::Id128)), owner_(owner) {
    require_clean_up();
    try {
        create_directory(session, path_, 0700, owner); // random name, so no other program can have created it
    } catch (...) {
        remove(); // it may exist if only the answer was lost
        throw;
    }
}

TemporaryDirectory::~TemporaryDirectory() {
    if (!kept_)
        remove();
}

void TemporaryDirectory::remove() const {
    clean_up([this] { remove_files(scripts_, {}, {path_}, owner_); });
}

} // namespace oxa
