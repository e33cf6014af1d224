#include "plugin_system/plugins/can_v2/read_filter_form.h"

#include <algorithm>

namespace can_v2 {

ReadFilterForm::ReadFilterForm(can::CANPanel &panel, const QuorbletCANV2 &device)
    : QObject(&panel),
      tab_(panel.tab),
      device_(device),
      buffer_(new QComboBox),
      mode_(choice({"Accept All", "Match Standard Only", "Match Extended Only", "Match Standard And Extended"})),
      mask_(can::hex_field(can::EXTENDED_MASK)),
      identifier_(can::hex_field(can::EXTENDED_MASK)),
      save_(new QPushButton("Save Read Filter Configuration")),
      reset_(new QPushButton("Reset")),
      filter_(panel.tab) {
    for (int buffer = 0; buffer < BUFFERS; ++buffer)
        buffer_->addItem(QString::number(buffer));
    reset_->setObjectName("button_reset_read_filter_configuration");
    QWidget *page = panel.add_page("Read Filters");
    add_row(page, "Read Buffer:", buffer_);
    add_row(page, "Mode:", named(mode_, "Filter Mode")); // other pages have the same labels
    add_row(page, "Mask [Hex]:", named(mask_, "Filter Mask"));
    add_row(page, "Identifier [Hex]:", named(identifier_, "Filter Identifier"));
    can::add_buttons(page, {named(save_), reset_});

    connect(buffer_, qOverload<int>(&QComboBox::currentIndexChanged), this, &ReadFilterForm::show_buffer);
    connect(mode_, qOverload<int>(&QComboBox::currentIndexChanged), this, &ReadFilterForm::adapt_to_mode);
    for (const ValueControl &control : {ValueControl(mode_), ValueControl(mask_), ValueControl(identifier_)})
        on_change(control, Report::each_step, this, [this] { save_->setEnabled(true); });
    connect(save_, &QPushButton::clicked, this, &ReadFilterForm::save);
    connect(reset_, &QPushButton::clicked, this, [this] { show_values({}); });
    connect(&tab_, &PluginBase::started, this, [this] {
        filters_.fill({});
        update_buffer();
        read_next();
    });
    adapt_to_mode();
    show_buffer();
}

// Reads one filter at a time: with a silent module, all 32 reads together would block the tab's other reads.
void ReadFilterForm::read_next() {
    const auto unknown = std::ranges::find_if(filters_, [](const auto &filter) { return !filter; });
    if (unknown == filters_.end())
        return;
    const int buffer = shown_filter() ? int(unknown - filters_.begin()) : buffer_->currentIndex();
    filter_.ask([=, device = device_] { return device.get_read_filter_configuration(buffer); },
                [=, this](const Configuration &configuration) {
                    auto &filter = filters_[size_t(buffer)];
                    if (!filter) // otherwise, it has been saved meanwhile
                        filter = configuration;
                    if (buffer == buffer_->currentIndex())
                        update_buffer();
                    read_next();
                });
}

// Keeps the user's input until it is saved or another buffer is selected.
void ReadFilterForm::update_buffer() {
    if (!save_->isEnabled())
        show_buffer();
}

void ReadFilterForm::show_buffer() {
    const bool is_known = shown_filter().has_value();
    mode_->setEnabled(is_known);
    reset_->setEnabled(is_known);
    show_values(shown_filter().value_or(Configuration{}));
    save_->setEnabled(false);
}

void ReadFilterForm::show_values(const Configuration &configuration) {
    set_value(mode_, configuration.filter_mode); // first, since it limits the others
    set_value(mask_, configuration.filter_mask);
    set_value(identifier_, configuration.filter_identifier);
}

void ReadFilterForm::adapt_to_mode() {
    const int mode = mode_->currentIndex();
    for (SpinBoxHex *field : {mask_, identifier_}) {
        field->setMaximum(mode == device_.FILTER_MODE_MATCH_STANDARD_ONLY ? can::STANDARD_MASK : can::EXTENDED_MASK);
        field->setEnabled(mode > device_.FILTER_MODE_ACCEPT_ALL);
    }
}

void ReadFilterForm::save() {
    const int buffer = buffer_->currentIndex();
    const Configuration configuration = {uint8_t(mode_->currentIndex()), uint32_t(mask_->value()),
                                         uint32_t(identifier_->value())};
    shown_filter() = configuration;
    save_->setEnabled(false);
    tab_.queue(
        [=, device = device_] {
            const auto &[mode, mask, identifier] = configuration;
            device.set_read_filter_configuration(buffer, mode, mask, identifier);
        },
        Ignore{}, OnFailure::report);
}

} // namespace can_v2
