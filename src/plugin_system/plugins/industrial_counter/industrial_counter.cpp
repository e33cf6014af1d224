#include "bindings/quorblet_industrial_counter.h"
#include "plugin_system/parts/channel_led.h"
#include "widgets/fixed_size_label.h"

namespace industrial_counter {

using Dev = QuorbletIndustrialCounter;
constexpr int CHANNELS = 4;

struct Unit {
    uint64_t size; // in the device's unit
    const char *text;
};

// Formats a value in the largest unit that gives a number above 0.9, or else in the last one.
static QString text_in_unit(uint64_t value, std::initializer_list<Unit> units) {
    const Unit *unit = units.begin();
    while (unit + 1 != units.end() && value <= unit->size / 10 * 9)
        ++unit;
    const QString number = unit->size == 1 ? QString::number(value) : fixed(double(value) / double(unit->size), 3);
    return number + " " + unit->text;
}

static QString period_text(uint64_t nanoseconds) {
    return text_in_unit(nanoseconds, {{1'000'000'000, "s"}, {1'000'000, "ms"}, {1'000, "us"}, {1, "ns"}});
}

static QString frequency_text(uint32_t millihertz) {
    return text_in_unit(millihertz, {{1'000'000'000, "MHz"}, {1'000'000, "kHz"}, {1'000, "Hz"}});
}

// The count direction may depend on the level of another channel.
static QStringList directions(int channel) {
    if (channel == 0)
        return {"Up", "Down", "Ext Up (Ch 2)", "Ext Down (Ch 2)"};
    if (channel == 3)
        return {"Up", "Down", "Ext Up (Ch 1)", "Ext Down (Ch 1)"};
    return {"Up", "Down"};
}

static void add_settings(PluginBase &tab, const Dev &device, const std::vector<Place> &channels) {
    using Configuration = Dev::CounterConfiguration;
    std::vector<SettingsGroup<Configuration> *> configurations;
    std::vector<QComboBox *> leds;
    for (int channel = 0; channel < CHANNELS; ++channel) {
        configurations.push_back(new SettingsGroup(
            tab, access(device, &Dev::get_counter_configuration, &Dev::set_counter_configuration, channel),
            channels[channel]));
        leds.push_back(channel_led(tab, device, channel));
    }
    for (int channel = 0; channel < CHANNELS; ++channel) {
        (new SettingsGroup(tab, access(device, &Dev::get_counter_active, &Dev::set_counter_active, channel),
                           channels[channel]))
            ->add("Enable Counter:", flag("Enable"));
        configurations[channel]
            ->add("Count Edge:", &Configuration::count_edge, choice({"Rising", "Falling", "Both"}))
            ->add("Count Direction:", &Configuration::count_direction, choice(directions(channel)))
            ->add("Duty Cycle Prescaler:", &Configuration::duty_cycle_prescaler,
                  choice({"1", "2", "4", "8", "16", "32", "64", "128", "256", "512", "1024", "2048", "4096", "8192",
                          "16384", "32768"}))
            ->add("Frequency Integration Time:", &Configuration::frequency_integration_time,
                  choice({"128ms", "256ms", "512ms", "1024ms", "2048ms", "4096ms", "8192ms", "16384ms", "32768ms"}));
        channels[channel]("Channel Status LED:", leds[channel], {});
    }
}

static void add_values(PluginBase &tab, const Dev &device, const std::vector<Place> &channels) {
    using Labels = std::array<QLabel *, CHANNELS>;
    const auto add_row = [&](const QString &title) {
        Labels labels;
        for (int channel = 0; channel < CHANNELS; ++channel) {
            labels[channel] = new FixedSizeLabel("TBD");
            channels[channel](title, labels[channel], {});
        }
        return labels;
    };
    const Labels counters = add_row("Counter:"), duty_cycles = add_row("Duty Cycle:"), periods = add_row("Period:"),
                 frequencies = add_row("Frequency:"), values = add_row("Value:");

    tab.poll([device] { return device.get_all_signal_data(); },
             [=](const Dev::AllSignalData &data) {
                 for (int channel = 0; channel < CHANNELS; ++channel) {
                     duty_cycles[channel]->setText(fixed(data.duty_cycle[channel] / 100.0, 2) + " %");
                     periods[channel]->setText(period_text(data.period[channel]));
                     frequencies[channel]->setText(frequency_text(data.frequency[channel]));
                     values[channel]->setText(data.value[channel] ? "High" : "Low");
                 }
             },
             50);
    tab.poll([device] { return device.get_all_counter(); },
             [counters](const std::array<int64_t, CHANNELS> &counts) {
                 for (int channel = 0; channel < CHANNELS; ++channel)
                     counters[channel]->setText(QString::number(counts[channel]));
             },
             50);
}

static void build(ControlRows &rows, const Dev &device) {
    auto *grid = new ChannelGrid;
    std::vector<Place> channels;
    for (int channel = 0; channel < CHANNELS; ++channel)
        channels.push_back(grid->add_channel());
    add_settings(rows.tab, device, channels);
    grid->add_line();
    add_values(rows.tab, device, channels);
    rows.add_row(grid);
}

static const RegisterTab<ControlTab<Dev, build>> registered{"industrial_counter"};

} // namespace industrial_counter
