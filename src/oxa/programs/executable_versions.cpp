#include "oxa/programs/executable_versions.h"

#include <memory>

#include "oxa/programs/version_probes.h"

namespace oxa {

void ExecutableVersions::ask(const ScriptRunner &scripts) {
    if (!std::exchange(asked_, true))
        probe_versions(scripts, this);
}

void ExecutableVersions::set(const QString &name, const List &versions) {
    versions_[name] = versions;
    emit told(name);
}

void ExecutableVersions::when_known(const QString &name, QObject *context, std::function<void(const List &)> f) {
    if (const auto known = versions_.find(name); known != versions_.end())
        return f(known->second);
    auto waiting = std::make_shared<QMetaObject::Connection>();
    *waiting =
        connect(this, &ExecutableVersions::told, context, [this, name, f = std::move(f), waiting](const QString &told) {
            if (told != name)
                return;
            const auto run = f; // disconnecting ends this function's own captures
            const List versions = versions_[name];
            disconnect(*waiting);
            run(versions);
        });
}

} // namespace oxa
