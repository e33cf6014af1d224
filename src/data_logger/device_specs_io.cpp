#include "bindings/quorblet_io4_v2.h"
#include "data_logger/device_rows.h"

static Options repeat(int count, Options (*make)(int channel)) {
    Options options;
    for (int i = 0; i < count; ++i)
        std::ranges::copy(make(i), std::back_inserter(options));
    return options;
}

// The second generation of I/O modules differs in the number of channels.
template <class D> static void apply_channels(const D &device, std::span<const int> arguments) {
    const size_t channels = arguments.size() / 3;
    for (size_t i = 0; i < channels; ++i) {
        PinMode mode(arguments[i]);
        device.set_configuration(i, mode.direction, mode.value);
    }
    for (size_t i = 0; i < channels; ++i)
        device.set_edge_count_configuration(i, arguments[channels + 2 * i], arguments[channels + 2 * i + 1]);
}

// Inputs, outputs, relays and counters.
std::vector<KindSpec> io_specs() {
    return {
        kind<QuorbletIO4V2>(
            {
                value("Value", &QuorbletIO4V2::get_value, numbered_subvalues("Channel{}", 4)),
                series("Edge Count (Channel{})", 4,
                       [](const QuorbletIO4V2 &device, int i) { return device.get_edge_count(i, false); }),
                chip_temperature<QuorbletIO4V2>("°C"),
            },
            {
                repeat(4, [](int i) { return pin_mode(numbered("Channel{}", i)); }),
                repeat(4,
                       [](int i) {
                           return edge_count(numbered("Edge Count Type Channel{}", i),
                                             numbered("Edge Count Debounce Channel{}", i));
                       }),
            },
            apply_channels<QuorbletIO4V2>),
    };
}
