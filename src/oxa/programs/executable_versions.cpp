#include "oxa/programs/executable_versions.h"

#include <algorithm>
#include <memory>

#include "core/job.h"
#include "oxa/programs/version_probes.h"

namespace oxa {

void ExecutableVersions::ask(const ScriptRunner &scripts) {
    if (scripts_)
        return;
    scripts_ = scripts;
    for (const QString &name : wanted_)
        ask_for(name);
    ask_for_next();
}

void ExecutableVersions::ask_for(const QString &name, const std::function<void()> &then) {
    asked_.insert(name);
    run_job(
        this, [name, scripts = *scripts_] { return probe_version(name, scripts); },
        [=, this](const List &versions) {
            set(name, versions);
            then();
        });
}

void ExecutableVersions::ask_for_next() {
    const auto next = std::ranges::find_if(version_probes(),
                                           [this](const VersionProbe &probe) { return !asked_.contains(probe.name); });
    if (next != version_probes().end())
        ask_for(next->name, [this] { ask_for_next(); });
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
            const auto run = f; // disconnect() destroys this lambda with its captures
            const List versions = versions_[name];
            disconnect(*waiting);
            run(versions);
        });
    wanted_.insert(name);
    if (scripts_ && !asked_.contains(name))
        ask_for(name);
}

} // namespace oxa
