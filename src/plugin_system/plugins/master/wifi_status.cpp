#include "plugin_system/plugins/master/wifi_status.h"

#include <algorithm>

#include <QTimer>

#include "plugin_system/plugins/master/status_rows.h"
#include "widgets/controls.h"

namespace master {

namespace {

QString state_text(int state) {
    switch (state) {
    case QuorbMaster::WIFI_STATE_DISASSOCIATED:
        return "Disassociated";
    case QuorbMaster::WIFI_STATE_ASSOCIATED:
        return "Associated";
    case QuorbMaster::WIFI_STATE_ASSOCIATING:
        return "Associating";
    case QuorbMaster::WIFI_STATE_ERROR:
        return "Startup Error";
    case QuorbMaster::WIFI_STATE_NOT_INITIALIZED_YET:
        return "No Startup";
    default:
        return "None";
    }
}

// The extension reports the last byte first.
template <class Address> Address reversed(Address address) {
    std::ranges::reverse(address);
    return address;
}

void show_status(const StatusRows &rows, const QuorbMaster::WifiStatus &status) {
    rows.show("State:", state_text(status.state));
    rows.show("Signal Strength:", QString::number(status.rssi) + "dB");
    rows.show("IP:", ip_text(reversed(status.ip)));
    rows.show("Subnet Mask:", ip_text(reversed(status.subnet_mask)));
    rows.show("Gateway:", ip_text(reversed(status.gateway)));
    rows.show("Channel:", QString::number(status.channel));
    rows.show("MAC Address:", mac_text(reversed(status.mac_address)));
    rows.show("BSSID:", mac_text(reversed(status.bssid)));
    rows.show("RX Count:", QString::number(status.rx_count));
    rows.show("TX Count:", QString::number(status.tx_count));
}

} // namespace

TabDialog *make_wifi_status(PluginBase &tab, const QuorbMaster &master) {
    auto *dialog = new TabDialog(tab, "WIFI Status");
    const StatusRows rows(dialog, {"State:", "Signal Strength:", "IP:", "Subnet Mask:", "Gateway:", "Channel:",
                                   "MAC Address:", "BSSID:", "RX Count:", "TX Count:"});
    form_layout(dialog)->addRow(make_close_button(dialog));
    dialog->resize(size_with_values(dialog));

    const auto read = [=] {
        dialog->read([master] { return master.get_wifi_status(); },
                     [rows](const QuorbMaster::WifiStatus &status) { show_status(rows, status); });
    };
    // Alternates between refreshing and reading: a refresh takes a while, and stalls the stack for a moment.
    auto *timer = new QTimer(dialog);
    timer->setInterval(50'000);
    QObject::connect(timer, &QTimer::timeout, dialog, [=, refresh = true]() mutable {
        if (refresh)
            dialog->queue([master] { master.refresh_wifi_status(); });
        else
            read();
        refresh = !refresh;
    });
    QObject::connect(dialog, &TabDialog::opened, timer, [=] {
        read();
        timer->start();
    });
    QObject::connect(dialog, &TabDialog::closed, timer, &QTimer::stop);
    return dialog;
}

} // namespace master
