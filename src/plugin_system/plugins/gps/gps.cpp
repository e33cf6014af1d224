#include "bindings/quorblet_gps.h"
#include "plugin_system/plugins/gps/gps_panel.h"

namespace gps {

class GPS final : public DeviceTab<QuorbletGPS> {
public:
    GPS(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *panel = new GpsPanel<QuorbletGPS>(*this, device, 250, "Show Position in Google Maps");
        auto *centered = new QHBoxLayout(this);
        centered->addStretch();
        centered->addWidget(panel);
        centered->addStretch();

        using ReadingRef = const Reading<QuorbletGPS> &;
        panel->add(panel->position(), "VDOP / HDOP / PDOP:", "Unknown", Known::since_fix, [](ReadingRef reading) {
            return dilution_text(reading.coordinates.vdop, reading.coordinates.hdop, reading.coordinates.pdop);
        });
        panel->add(panel->position(), "Estimated position error:", "Unknown", Known::since_fix,
                   [](ReadingRef reading) { return hundredths_text(reading.coordinates.epe) + " m"; });

        panel->add(panel->state(), "Fix:", "No", Known::always,
                   [](ReadingRef reading) { return fix_text(reading.status.fix, "Error"); });
        panel->add(panel->state(), "Satellites in view:", "0", Known::always,
                   [](ReadingRef reading) { return QString::number(reading.status.satellites_view); });
        panel->add(panel->state(), "Satellites used:", "0", Known::always,
                   [](ReadingRef reading) { return QString::number(reading.status.satellites_used); });
        panel->add_altitude();
        panel->add(panel->state(), "Course:", "Unknown", Known::since_fix,
                   [](ReadingRef reading) { return hundredths_text(reading.motion.course) + "°"; });
        panel->add(panel->state(), "Speed:", "Unknown", Known::since_fix,
                   [](ReadingRef reading) { return speed_text(reading.motion.speed); });
        panel->add_time(Qt::ISODate);
    }
};

static const RegisterTab<GPS> registered{"gps"};

} // namespace gps
