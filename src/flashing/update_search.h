#pragma once

#include <functional>
#include <stop_token>

#include <QTimer>

#include "flashing/version_lists.h"

// Fetches the published versions from the manufacturer's server.
class UpdateSearch {
public:
    using Result = VersionListResult;

    virtual ~UpdateSearch() = default;
    virtual void start() = 0; // searches at once and then every hour
    virtual void stop() = 0;
    virtual void fetch_now() = 0; // works even while stopped
};

// Passes the results to fw_versions_avail, in the GUI thread.
class LatestFWVersionFetcher final : public QObject, public UpdateSearch {
public:
    explicit LatestFWVersionFetcher(std::function<void(const Result &)> fw_versions_avail);
    ~LatestFWVersionFetcher() override;

    void start() override;
    void stop() override;
    void fetch_now() override;

private:
    const std::function<void(const Result &)> fw_versions_avail_;
    QTimer next_; // also active while a search runs
    std::stop_source job_{std::nostopstate};
    bool fetching_ = false;
};
