#include "plugin_system/plugins/gps_v2/satellites_page.h"

#include <QHeaderView>
#include <QVBoxLayout>

#include "plugin_system/plugins/gps/texts.h"
#include "widgets/controls.h"
#include "widgets/value_row.h"

namespace gps_v2 {

SatellitesPage::SatellitesPage(int first_number) : table_(new QTableWidget(SATELLITES, 3)) {
    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(4, 8, 4, 4); // the table needs the width
    auto *values = new QFormLayout;
    rows->addLayout(values);
    rows->addWidget(table_);
    fix_ = add_value_row(values, "Fix:", "No");
    dilution_ = add_value_row(values, "VDOP / HDOP / PDOP:", "Unknown");
    used_ = add_row(values, "Satellites used:", new QLabel("None"));
    used_->setWordWrap(true);
    used_->setMinimumHeight(2 * used_->fontMetrics().lineSpacing()); // enough for the maximum

    table_->setAccessibleName("Satellites");
    table_->setHorizontalHeaderLabels({"Elevation (°)", "Azimuth (°)", "SNR (dB)"});
    table_->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    table_->setAlternatingRowColors(true);
    table_->setEditTriggers(QTableWidget::NoEditTriggers);
    table_->setTabKeyNavigation(false); // or the Tab key could never leave the table
    for (int row = 0; row < table_->rowCount(); ++row) {
        table_->setVerticalHeaderItem(row, new QTableWidgetItem(QString("Sat %1").arg(first_number + row)));
        for (int column = 0; column < table_->columnCount(); ++column) {
            table_->setItem(row, column, new QTableWidgetItem);
            table_->item(row, column)->setTextAlignment(Qt::AlignCenter);
        }
    }
}

void SatellitesPage::show_system(const QuorbletGPSV2::SatelliteSystemStatus &status) {
    fix_->setText(gps::fix_text(status.fix, "Unknown"));
    dilution_->setText(gps::dilution_text(status.vdop, status.hdop, status.pdop));
    QStringList used;
    for (const uint8_t number : status.satellite_numbers)
        used += QString::number(number);
    used_->setText(used.isEmpty() ? "None" : used.join(", "));
}

void SatellitesPage::show_satellite(int satellite, const QuorbletGPSV2::SatelliteStatus &status) {
    int column = 0;
    for (const int value : {status.elevation, status.azimuth, status.snr})
        table_->item(satellite - 1, column++)->setText(QString::number(value));
}

void SatellitesPage::forget() {
    fix_->setText("No Fix");
    dilution_->setText("Unknown");
    used_->setText("None");
    for (int satellite = 1; satellite <= SATELLITES; ++satellite)
        show_satellite(satellite, {});
}

} // namespace gps_v2
