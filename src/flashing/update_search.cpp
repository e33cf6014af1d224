#include "flashing/update_search.h"

#include <utility>

#include "core/job.h"

LatestFWVersionFetcher::LatestFWVersionFetcher(std::function<void(const Result &)> fw_versions_avail)
    : fw_versions_avail_(std::move(fw_versions_avail)) {
    next_.setInterval(std::chrono::hours(1));
    connect(&next_, &QTimer::timeout, this, &LatestFWVersionFetcher::fetch_now);
}

LatestFWVersionFetcher::~LatestFWVersionFetcher() {
    stop();
}

void LatestFWVersionFetcher::start() {
    next_.start();
    fetch_now();
}

void LatestFWVersionFetcher::stop() {
    next_.stop();
    job_.request_stop();
    fetching_ = false;
}

// If a search is already running, waits for its result instead of starting another one.
void LatestFWVersionFetcher::fetch_now() {
    if (std::exchange(fetching_, true))
        return;
    job_ = run_job(this, fetch_latest_fw_versions, [this](const Result &result) {
        fetching_ = false;
        fw_versions_avail_(result);
    });
}
