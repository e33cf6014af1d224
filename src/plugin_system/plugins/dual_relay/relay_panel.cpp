#include "plugin_system/plugins/dual_relay/relay_panel.h"

#include <QGridLayout>

#include "widgets/utilities.h"

void build_relays(ControlRows &panel, const OutputDevice &device, const std::vector<Relay> &relays) {
    std::vector<SwitchedOutputs::Channel> channels;
    for (const Relay &relay : relays)
        channels.push_back(relay.channel);
    auto *switched = new SwitchedOutputs(panel.tab, device, channels);

    for (size_t i = 0; i < relays.size(); ++i) {
        const SwitchedOutputs::Output &output = switched->outputs()[i];
        const bool first = i == 0;
        if (!first)
            panel.add_row(make_line());
        auto *block = new QWidget;
        auto *grid = new QGridLayout(block);
        grid->setColumnStretch(0, 1);
        grid->setColumnStretch(5, 1);
        panel.add_row(block);

        if (!output.title.isEmpty())
            grid->addWidget(new QLabel(output.title), 0, 1);
        grid->addWidget(output.button, 1, 1);
        grid->addWidget(output.picture, 1, 2);

        // The labels have no buddies: screen readers would say them instead of the names, which tell the relays apart.
        grid->addWidget(new QLabel("Monoflop:    "), 3, 1);
        grid->addWidget(new QLabel(first ? "State:" : "State"), 2, 2);
        grid->addWidget(output.monoflop.value, 3, 2);
        grid->addWidget(new QLabel("Time [ms]:"), 2, 3);
        grid->addWidget(output.monoflop.time, 3, 3);
        auto *go =
            button("Go", [switched, channel = output.monoflop.number] { switched->monoflop().trigger(channel); });
        go->setAccessibleName(("Go " + output.title).trimmed());
        grid->addWidget(go, 3, 4);
        if (relays[i].led_config) {
            grid->addWidget(new QLabel("LED Config:"), 4, 1);
            grid->addWidget(relays[i].led_config, 4, 2);
        }
    }
}
