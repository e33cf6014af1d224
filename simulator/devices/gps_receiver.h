#pragma once

#include "simulator/behaviour.h"

// A receiver on a boat that goes round in circles.
class GpsReceiver {
public:
    explicit GpsReceiver(SimulatedDevice &device);

    bool has_fix() const { return device_.seconds() >= *fix_at_; }

    json get_coordinates() const;
    // Of 32, counted from 1: elevation and azimuth in degrees, signal-to-noise ratio in dB.
    json get_satellite(int satellite, double phase = 0) const;
    std::vector<int> find_satellites(int minimum_elevation, double phase = 0) const;

private:
    double angle() const; // how far it has come round

    SimulatedDevice &device_;
    std::shared_ptr<double> fix_at_; // in seconds since the simulator started
};
