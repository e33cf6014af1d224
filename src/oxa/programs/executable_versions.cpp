#include "oxa/programs/executable_versions.h"

#include <algorithm>
#include <utility>

#include "core/job.h"
#include "oxa/programs/version_probes.h"

namespace oxa {

void ExecutableVersions::read_all(const ScriptRunner &scripts) {
    if (scripts_)
        return;
    scripts_ = scripts;
    for (const auto &[name, waiting] : waiting_)
        read(name);
    read_next();
}

void ExecutableVersions::read(const QString &name, const std::function<void()> &then) {
    requested_.insert(name);
    run_job(
        this, [name, scripts = *scripts_] { return probe_version(name, scripts); },
        [=, this](const List &versions) {
            set(name, versions);
            then();
        });
}

void ExecutableVersions::read_next() {
    const auto next = std::ranges::find_if(
        version_probes(), [this](const VersionProbe &probe) { return !requested_.contains(probe.name); });
    if (next != version_probes().end())
        read(next->name, [this] { read_next(); });
}

void ExecutableVersions::set(const QString &name, const List &versions) {
    versions_[name] = versions;
    for (const auto &[context, f] : std::exchange(waiting_[name], {})) {
        if (context)
            f(versions);
    }
}

void ExecutableVersions::when_known(const QString &name, QObject *context, std::function<void(const List &)> f) {
    if (const auto known = versions_.find(name); known != versions_.end())
        return f(known->second);
    waiting_[name].push_back({context, std::move(f)});
    if (scripts_ && !requested_.contains(name))
        read(name);
}

} // namespace oxa
