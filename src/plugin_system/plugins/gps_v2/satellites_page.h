#pragma once

#include <QLabel>
#include <QTableWidget>

#include "bindings/quorblet_gps_v2.h"

namespace gps_v2 {

// Shows the satellites of one system, and the quality of the fix that they allow.
class SatellitesPage : public QWidget {
public:
    static constexpr int SATELLITES = 32;

    explicit SatellitesPage(int first_number);

    void show_system(const QuorbletGPSV2::SatelliteSystemStatus &status);
    void show_satellite(int satellite, const QuorbletGPSV2::SatelliteStatus &status); // counted from 1
    void forget();

private:
    QLabel *fix_, *dilution_, *used_;
    QTableWidget *table_;
};

} // namespace gps_v2
