#include "bindings/quorblet_dual_relay.h"
#include "bindings/quorblet_industrial_counter.h"
#include "bindings/quorblet_industrial_digital_in_4.h"
#include "bindings/quorblet_industrial_digital_in_4_v2.h"
#include "bindings/quorblet_industrial_dual_ac_relay.h"
#include "bindings/quorblet_industrial_dual_relay.h"
#include "bindings/quorblet_industrial_quad_relay.h"
#include "bindings/quorblet_industrial_quad_relay_v2.h"
#include "bindings/quorblet_io16.h"
#include "bindings/quorblet_io16_v2.h"
#include "bindings/quorblet_io4.h"
#include "bindings/quorblet_io4_v2.h"
#include "bindings/quorblet_solid_state_relay.h"
#include "bindings/quorblet_solid_state_relay_v2.h"
#include "data_logger/device_rows.h"

// pin is a pattern: "Pin {}" gives "Edge Count (Pin 0)" and so on.
template <class D> static Values<D> edge_counts(const std::string &pin, int count) {
    auto get = [](const D &device, int i) { return device.get_edge_count(i, false); }; // false: don't reset it
    return value_series("Edge Count (" + pin + ")", count, get);
}

// First generation: the values of all pins are one number, and most setters select the pins by a bit mask.

template <class D> static Values<D> pin_values() {
    auto get = [](const D &device) { return to_bits<int>(device.get_value(), 4); };
    return value("Value", get, numbered_subvalues("Pin {}", 4));
}

// In direction_mask, the bits of inputs are set.
static bool allows(PinMode mode, int pin, int direction_mask, int value_mask) {
    return mode.allows(direction_mask >> pin & 1 ? 'i' : 'o', value_mask >> pin & 1);
}

template <class D> static Settings<D> pin_edge_settings() {
    auto set = [](const D &device, int pin, int type, int debounce) {
        device.set_edge_count_config(1 << pin, type, debounce);
    };
    return setting_series(4, set, &D::get_edge_count_config, edge_type("Edge Count Type (Pin {})"),
                          edge_debounce("Edge Count Debounce (Pin {})"));
}

static KindSpec industrial_digital_in_4() {
    using D = QuorbletIndustrialDigitalIn4;
    return kind<D>({pin_values<D>(), edge_counts<D>("Pin {}", 4)}, {pin_edge_settings<D>()});
}

static KindSpec io4() {
    using D = QuorbletIO4;
    auto set_mode = [](const D &device, int pin, PinMode mode) {
        device.set_configuration(1 << pin, mode.direction, mode.value);
    };
    auto allows_mode = [](const D &device, int pin, PinMode mode) {
        const auto [direction_mask, value_mask] = device.get_configuration();
        return allows(mode, pin, direction_mask, value_mask);
    };
    return kind<D>({pin_values<D>(), edge_counts<D>("Pin {}", 4)},
                   {setting_series(4, set_mode, allows_mode, pin_mode("Pin {}")), pin_edge_settings<D>()});
}

static Values<QuorbletIO16> port_value(const char *name, char port) {
    auto get = [port](const QuorbletIO16 &device) { return to_bits<int>(device.get_port(port), 8); };
    return value(name, get, numbered_subvalues("Pin {}", 8));
}

static Settings<QuorbletIO16> port_modes(const char *pin, char port) {
    auto set = [port](const QuorbletIO16 &device, int pin, PinMode mode) {
        device.set_port_configuration(port, 1 << pin, mode.direction, mode.value);
    };
    auto allows_mode = [port](const QuorbletIO16 &device, int pin, PinMode mode) {
        const auto [direction_mask, value_mask] = device.get_port_configuration(port);
        return allows(mode, pin, direction_mask, value_mask);
    };
    return setting_series(8, set, allows_mode, pin_mode(pin));
}

static KindSpec io16() {
    using D = QuorbletIO16;
    return kind<D>(
        {
            port_value("Port A", 'a'),
            port_value("Port B", 'b'),
            edge_counts<D>("Pin A{}", 2),
        },
        {
            port_modes("Pin A{}", 'a'),
            port_modes("Pin B{}", 'b'),
            setting_series(2, &D::set_edge_count_config, &D::get_edge_count_config,
                           edge_type("Edge Count Type (Pin A{})"), edge_debounce("Edge Count Debounce (Pin A{})")),
        });
}

// Second generation: channels are selected by their number.

template <class D> static Values<D> channel_values(const char *name, int count) {
    return value(name, &D::get_value, numbered_subvalues("Channel{}", count));
}

template <class D> static Settings<D> channel_edge_settings(int count, const std::string &channel) {
    return setting_series(count, &D::set_edge_count_configuration, &D::get_edge_count_configuration,
                          edge_type("Edge Count Type " + channel), edge_debounce("Edge Count Debounce " + channel));
}

static KindSpec industrial_digital_in_4_v2() {
    using D = QuorbletIndustrialDigitalIn4V2;
    return kind<D>({channel_values<D>("Value", 4), edge_counts<D>("Channel{}", 4), chip_temperature()},
                   {channel_edge_settings<D>(4, "(Channel{})")});
}

// The names of the edge settings end with edge_channel, which differs between the kinds.
template <class D> static KindSpec io_v2(int channels, const char *edge_channel) {
    auto set_mode = [](const D &device, int channel, PinMode mode) {
        device.set_configuration(channel, mode.direction, mode.value);
    };
    auto allows_mode = [](const D &device, int channel, PinMode mode) {
        const auto [direction, value] = device.get_configuration(channel);
        return mode.allows(direction, value);
    };
    return kind<D>({channel_values<D>("Value", channels), edge_counts<D>("Channel{}", channels), chip_temperature()},
                   {setting_series(channels, set_mode, allows_mode, pin_mode("Channel{}")),
                    channel_edge_settings<D>(channels, edge_channel)});
}

static KindSpec industrial_counter() {
    using D = QuorbletIndustrialCounter;
    const std::vector<Subvalue> signal_data = {
        {"Duty Cycle", "1/100%"}, {"Period", "ns"}, {"Frequency", "mHz"}, {"Value"}};
    return kind<D>({
        value("Count", &D::get_all_counter, numbered_subvalues("Channel{}", 4)),
        value_series("Signal Data (Channel{})", 4, &D::get_signal_data, signal_data),
        chip_temperature(),
    });
}

template <class D> static KindSpec relays(const char *name, int count) {
    return kind<D>({channel_values<D>(name, count), chip_temperature()});
}

template <class D> static KindSpec solid_state_relay() {
    return kind<D>({value("State", &D::get_state), chip_temperature()});
}

// Inputs, outputs, relays and counters.
std::vector<KindSpec> io_specs() {
    return {
        kind<QuorbletDualRelay>({value("State", &QuorbletDualRelay::get_state, {"Relay1", "Relay2"})}),
        industrial_counter(),
        industrial_digital_in_4(),
        industrial_digital_in_4_v2(),
        relays<QuorbletIndustrialDualACRelay>("State", 2),
        relays<QuorbletIndustrialDualRelay>("State", 2),
        kind<QuorbletIndustrialQuadRelay>({
            value("State",
                  [](const QuorbletIndustrialQuadRelay &device) { return to_bits<int>(device.get_value(), 4); },
                  {"Relay1", "Relay2", "Relay3", "Relay4"}),
        }),
        relays<QuorbletIndustrialQuadRelayV2>("Value", 4),
        io16(),
        io_v2<QuorbletIO16V2>(16, "(Channel{})"),
        io4(),
        io_v2<QuorbletIO4V2>(4, "Channel{}"),
        solid_state_relay<QuorbletSolidStateRelay>(),
        solid_state_relay<QuorbletSolidStateRelayV2>(),
    };
}
