#include <climits>

#include "bindings/quorblet_can.h"
#include "plugin_system/messages.h"
#include "plugin_system/plugins/can/can_panel.h"
#include "widgets/digit_validators.h"

namespace can {

using Dev = QuorbletCAN;

// The extended part of an identifier occupies the bits above the standard part.
constexpr int EXTENDED_PART_MASK = 0x3ffff, EXTENDED_PART_SHIFT = 11;

// A part of a mask or filter, with its own field in the form. Parts overlap: the mode determines which ones are used.
struct FilterPart {
    const char *name, *tool_tip;
    int mask, shift;
    std::optional<int> only_mode; // nullopt if used in all modes
};
constexpr FilterPart FILTER_PARTS[] = {
    {"Extended", "Extended part of the identifier", EXTENDED_PART_MASK, EXTENDED_PART_SHIFT,
     Dev::FILTER_MODE_MATCH_EXTENDED},
    {"Standard", "Standard part of the identifier", STANDARD_MASK, 0, {}},
    {"Data 1", "Second data byte", 0xff, 19, Dev::FILTER_MODE_MATCH_STANDARD_AND_DATA},
    {"Data 2", "First data byte", 0xff, 11, Dev::FILTER_MODE_MATCH_STANDARD_AND_DATA},
};

static bool is_used(const FilterPart &part, int mode) {
    return part.only_mode.value_or(mode) == mode;
}
static bool compares(int mode) {
    return mode > Dev::FILTER_MODE_ACCEPT_ALL;
}

struct ReadFilter {
    using Word = std::array<uint32_t, std::size(FILTER_PARTS)>;

    uint8_t mode;
    std::array<Word, 3> words; // mask, first and second filter
};

static ReadFilter::Word unpack(uint32_t value) {
    ReadFilter::Word word;
    for (size_t i = 0; i < word.size(); ++i)
        word[i] = value >> FILTER_PARTS[i].shift & uint32_t(FILTER_PARTS[i].mask);
    return word;
}

static uint32_t pack(int mode, const ReadFilter::Word &word) {
    uint32_t value = 0;
    for (size_t i = 0; i < word.size(); ++i) {
        if (compares(mode) && is_used(FILTER_PARTS[i], mode))
            value |= word[i] << FILTER_PARTS[i].shift;
    }
    return value;
}

static Access<ReadFilter> read_filter_access(const Dev &device) {
    return {[device]() -> ReadFilter {
                const auto filter = device.get_read_filter();
                return {filter.mode, {unpack(filter.mask), unpack(filter.filter1), unpack(filter.filter2)}};
            },
            [device](const ReadFilter &filter) {
                const auto &[mode, words] = filter;
                device.set_read_filter(mode, pack(mode, words[0]), pack(mode, words[1]), pack(mode, words[2]));
            }};
}

static void add_read_filter(CANPanel &panel, const Dev &device) {
    QWidget *page = panel.add_page("Read Filter");
    auto *filter = new SettingsGroup<ReadFilter>(panel.tab, read_filter_access(device), {}, {.when = WriteWhen::saved});
    QComboBox *mode = choice({"Disabled", "Accept All", "Match Standard", "Match Standard and Data", "Match Extended"});
    filter->add({}, &ReadFilter::mode, mode);
    add_row(page, "Filter Mode:", mode);

    const QStringList titles = {"Mask", "Filter 1", "Filter 2"};
    for (int word = 0; word < titles.size(); ++word) {
        auto *fields = new QWidget;
        auto *layout = new QHBoxLayout(fields);
        layout->setContentsMargins({});
        for (size_t i = 0; i < std::size(FILTER_PARTS); ++i) {
            const FilterPart &part = FILTER_PARTS[i];
            SpinBoxHex *field = named(hex_field(part.mask), titles[word] + ' ' + part.name);
            field->setToolTip(part.tool_tip);
            layout->addWidget(field);
            filter->add({}, [=](ReadFilter &f) -> uint32_t & { return f.words[size_t(word)][i]; }, field);

            const auto follow_mode = [=, &part] {
                field->setVisible(is_used(part, mode->currentIndex()));
                forbid(field, mode, !compares(mode->currentIndex()));
            };
            QObject::connect(mode, qOverload<int>(&QComboBox::currentIndexChanged), field, follow_mode);
            follow_mode();
        }
        add_row(page, titles[word] + " [Hex]:", fields);
    }
    add_buttons(page, {filter->save_button("Save Read Filter")});
}

static void add_frame_form(CANPanel &panel, const Dev &device) {
    SpinBoxHex *extended = hex_field(EXTENDED_PART_MASK), *standard = hex_field(STANDARD_MASK);
    const CANPanel::FrameForm form =
        panel.add_frame_form({{"Extended ID [Hex]:", extended}, {"Standard ID [Hex]:", standard}});
    form.follow_type([=](int type) { extended->setEnabled(is_extended(type)); });
    QObject::connect(form.write, &QPushButton::clicked, &panel, [=, &panel] {
        const int type = form.type->currentIndex(), length = form.length->value();
        const int extended_part = is_extended(type) ? extended->value() << EXTENDED_PART_SHIFT : 0;
        const int identifier = extended_part | standard->value();
        const QByteArray entered = parse_hex(form.data->text()).left(MAX_DATA);
        std::array<uint8_t, MAX_DATA> data{};
        std::copy(entered.begin(), entered.end(), data.begin());
        panel.tab.queue([=] { return device.write_frame(type, identifier, data, length); },
                        [](bool written) {
                            if (!written)
                                show_error("Write Frame", "Could not write frame due to write buffer overflow.");
                        });
    });
}

static void add_configuration(CANPanel &panel, const Dev &device) {
    QSpinBox *write_timeout = number(-1, INT_MAX, 0);
    write_timeout->setToolTip("< 0 (One-Shot), = 0 (Infinite), > 0 (Milliseconds)");
    QWidget *page = panel.add_page("Configuration");
    auto *configuration = new SettingsGroup(panel.tab, access(device, &Dev::get_configuration, &Dev::set_configuration),
                                            place_in(page), {.when = WriteWhen::saved});
    configuration
        ->add("Baud Rate:", &Dev::Configuration::baud_rate,
              choice({"10 kbit/s", "20 kbit/s", "50 kbit/s", "125 kbit/s", "250 kbit/s", "500 kbit/s", "800 kbit/s",
                      "1000 kbit/s"}))
        ->add("Transceiver Mode:", &Dev::Configuration::transceiver_mode, choice({"Normal", "Loopback", "Read Only"}))
        ->add("Write Timeout:", &Dev::Configuration::write_timeout, write_timeout);
    add_buttons(page, {configuration->save_button("Save Configuration")});
}

static QStringList describe_errors(const Dev::ErrorLog &log) {
    return {QString::number(log.write_error_level),
            QString::number(log.read_error_level),
            log.transceiver_disabled ? "Disabled by Error" : "Active",
            QString::number(log.write_timeout_count),
            QString::number(log.read_register_overflow_count),
            QString::number(log.read_buffer_overflow_count)};
}

static const std::vector<Column> COLUMNS = {
    type_column(),
    {"Extended ID [Hex]", 135, "Extended ID [Hex]",
     [](const Frame &frame) {
         return is_extended(frame.type) ? hex(frame.identifier >> EXTENDED_PART_SHIFT & EXTENDED_PART_MASK) : "";
     }},
    {"Standard ID [Hex]", 135, "Standard ID [Hex]",
     [](const Frame &frame) { return hex(frame.identifier & STANDARD_MASK); }},
    data_column(),
    length_column(),
};

class CAN final : public DeviceTab<Dev> {
public:
    CAN(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        auto *panel = new CANPanel(*this, COLUMNS, "can_quorblet_history.log",
                                   {[device = device] { return device.is_frame_read_callback_enabled(); },
                                    [device = device] { device.enable_frame_read_callback(); },
                                    [device = device] { device.disable_frame_read_callback(); }});
        on_callback(device.CALLBACK_FRAME_READ, [panel](int type, uint32_t identifier, const auto &data, int length) {
            panel->add_frame({identifier, uint8_t(type), uint8_t(length), data});
        });
        add_frame_form(*panel, device);
        add_configuration(*panel, device);
        add_read_filter(*panel, device);
        panel->add_error_log(
            {"Write Error Level:", "Read Error Level:", "Transceiver Status:", "Write Timeouts:",
             "Read Register Overflows:", "Read Buffer Overflows:"},
            [device = device] { return device.get_error_log(); }, describe_errors);
    }
};

static const RegisterTab<CAN> registered{"can"};

} // namespace can
