#include "bindings/quorblet_xmc1400_breakout.h"
#include "plugin_system/device_tab.h"

#include <QGridLayout>

namespace xmc1400_breakout {

class XMC1400Breakout final : public DeviceTab<QuorbletXMC1400Breakout> {
public:
    XMC1400Breakout(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *description = new QLabel("This is the Quorb Viewer plugin for the XMC1400 Breakout Quorblet.\n"
                                       "The Quorblet is intended for development of new Quorblets.\n"
                                       "You can modify this plugin for your own tests with the Quorblet.\n"
                                       "\n"
                                       "Below you can find the count that is returned by the get_count() example.\n"
                                       "If the Quorblet is working it should increase once per second.\n");
        auto *count = new QLabel("Count: TBD");
        auto *column = new QGridLayout(this);
        column->addWidget(description, 1, 1);
        column->addWidget(count, 2, 1);
        for (const int side : {0, 3})
            column->setRowStretch(side, 1);
        for (const int side : {0, 2})
            column->setColumnStretch(side, 1);

        poll([device = device] { return device.get_count(); },
             [count](uint32_t value) { count->setText(QString("Count: %1").arg(value)); }, 100);
    }
};

static const RegisterTab<XMC1400Breakout> registered{"xmc1400_breakout"};

} // namespace xmc1400_breakout
