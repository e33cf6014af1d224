#pragma once

#include "simulator/behaviour.h"

// A receiver on a boat that sails in a circle.
class GpsReceiver {
public:
    explicit GpsReceiver(SimulatedDevice &device);

    bool has_fix() const { return device_.seconds() >= *fix_at_; }

    json get_coordinates() const;
    // Elevation and azimuth (degrees) and signal-to-noise ratio (dB) of a satellite from 1 to 32.
    json get_satellite(int satellite, double phase = 0) const;
    std::vector<int> find_satellites(int minimum_elevation, double phase = 0) const;

private:
    double angle() const; // position on the circle, in radians

    SimulatedDevice &device_;
    std::shared_ptr<double> fix_at_; // in seconds since the simulator started
};
