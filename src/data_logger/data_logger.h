#pragma once

#include <memory>
#include <string>

#include <nlohmann/json.hpp>

#include "data_logger/sample.h"

// One run: samples the devices of a configuration, over a connection of its own, into the outputs.
class DataLogger {
public:
    ~DataLogger(); // stops

    // Returns when every sample that was taken has reached its outputs.
    void stop();
    bool stopped() const;
};

// Starts a run for the window, whose samples then also go to the sink. Blocks while it connects. Nothing when the run
// could not start; the reasons are in the event log.
std::unique_ptr<DataLogger> start_logger(const nlohmann::json &config, std::unique_ptr<SampleSink> gui_sink = nullptr);
