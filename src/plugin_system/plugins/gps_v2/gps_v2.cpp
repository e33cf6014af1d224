#include <QTabWidget>

#include "plugin_system/plugins/gps/gps_panel.h"
#include "plugin_system/plugins/gps_v2/satellites_page.h"
#include "widgets/readable_color.h"

namespace gps_v2 {

using gps::Known;

class GPSV2 final : public DeviceTab<QuorbletGPSV2> {
public:
    GPSV2(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        add_choice(
            1, "Fix LED:",
            {{"Off", device.FIX_LED_CONFIG_OFF},
             {"On", device.FIX_LED_CONFIG_ON},
             {"Show Heartbeat", device.FIX_LED_CONFIG_SHOW_HEARTBEAT},
             {"Show Fix", device.FIX_LED_CONFIG_SHOW_FIX},
             {"Show PPS", device.FIX_LED_CONFIG_SHOW_PPS}},
            [device = device] { return device.get_fix_led_config(); },
            [device = device](int config) { device.set_fix_led_config(config); });

        auto *panel = new GpsPanel(*this, device, 100, "Show Position in\nGoogle Maps");
        add_values(panel);
        auto *satellites = new QTabWidget;
        satellites->addTab(add_system(panel, device.SATELLITE_SYSTEM_GPS, 1), "GPS");
        satellites->addTab(add_system(panel, device.SATELLITE_SYSTEM_GLONASS, 65), "GLONASS");
        auto *galileo = new QLabel("Galileo is not yet supported.");
        galileo->setAlignment(Qt::AlignCenter);
        satellites->addTab(galileo, "Galileo");

        auto *columns = new QHBoxLayout(this);
        columns->setContentsMargins(0, 0, 0, 0);
        columns->addWidget(panel);
        columns->addWidget(satellites, 1);
    }

private:
    using GpsPanel = gps::GpsPanel<QuorbletGPSV2>;
    using ReadingRef = const gps::Reading<QuorbletGPSV2> &;

    void add_values(GpsPanel *panel) {
        QLabel *fix = add_value_row(panel->state(), "Fix:", "No");
        panel->follow(fix, Known::until_warm_start,
                      [](ReadingRef reading) { return reading.status.has_fix ? "Yes" : "No"; });
        on_callback(device.CALLBACK_PULSE_PER_SECOND, [fix] {
            set_text_color(fix, "green");
            QTimer::singleShot(200, fix, [fix] { set_text_color(fix, ""); });
        });

        panel->add(panel->state(), "Satellites in view:", "0", Known::until_warm_start,
                   [](ReadingRef reading) { return QString::number(reading.status.satellites_view); });
        panel->add_altitude();
        const auto [speed, course] =
            gps::add_pair_row(panel->state(), "Speed (Course):", "Unknown", "Course", "(Unknown)");
        panel->follow(speed, Known::since_fix,
                      [](ReadingRef reading) { return gps::speed_text(reading.motion.speed); });
        panel->follow(course, Known::since_fix,
                      [](ReadingRef reading) { return "(" + gps::hundredths_text(reading.motion.course) + "°)"; });
        panel->add_time(Qt::ISODateWithMs);
    }

    // Each poll reads the status of one satellite or, once per round, of the whole system.
    SatellitesPage *add_system(GpsPanel *panel, int system, int first_number) {
        auto *page = new SatellitesPage(first_number);
        using Show = std::function<void(SatellitesPage &)>;
        panel->poll(
            [device = device, system, next = std::make_shared<int>(0)]() -> Show {
                const int satellite = std::exchange(*next, (*next + 1) % (SatellitesPage::SATELLITES + 1));
                if (satellite == 0)
                    return [status = device.get_satellite_system_status(system)](SatellitesPage &page) {
                        page.show_system(status);
                    };
                return [satellite, status = device.get_satellite_status(system, satellite)](SatellitesPage &page) {
                    page.show_satellite(satellite, status);
                };
            },
            [page](const Show &show) { show(*page); });
        panel->on_warm_start([page] { page->forget(); });
        return page;
    }
};

static const RegisterTab<GPSV2> registered{"gps_v2"};

} // namespace gps_v2
