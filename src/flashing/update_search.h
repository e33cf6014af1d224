#pragma once

#include <functional>
#include <stop_token>

#include <QTimer>

#include "flashing/version_lists.h"

// Asks the maker's server for the published versions.
class UpdateSearch {
public:
    using Result = VersionListResult;

    virtual ~UpdateSearch() = default;
    virtual void start() = 0; // at once and then every hour
    virtual void stop() = 0;
    virtual void fetch_now() = 0; // also while the search is stopped
};

// Hands over the results in the GUI thread.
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
