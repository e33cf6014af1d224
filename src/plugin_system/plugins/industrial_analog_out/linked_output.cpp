#include "plugin_system/plugins/industrial_analog_out/linked_output.h"

#include <QRadioButton>

#include "widgets/controls.h"

namespace {

enum Kind { VOLTAGE_OUTPUT, CURRENT_OUTPUT };

const std::vector<OutputRange> VOLTAGE_RANGES = {{"0 - 5 V", 0, 5000}, {"0 - 10 V", 0, 10000}};
const std::vector<OutputRange> CURRENT_RANGES = {
    {"4 - 20 mA", 4000, 20000}, {"0 - 20 mA", 0, 20000}, {"0 - 24 mA", 0, 24000}};

OutputRange all_of(const std::vector<OutputRange> &ranges) {
    OutputRange all = ranges.front();
    for (const OutputRange &range : ranges) {
        all.minimum = std::min(all.minimum, range.minimum);
        all.maximum = std::max(all.maximum, range.maximum);
    }
    return all;
}

QStringList texts_of(const std::vector<OutputRange> &ranges) {
    QStringList texts;
    for (const OutputRange &range : ranges)
        texts += range.text;
    return texts;
}

} // namespace

OutputValue::OutputValue(PluginBase &tab, QFormLayout *form, const Access<uint16_t> &access, const Texts &texts,
                         const std::vector<OutputRange> &ranges, OnFailure on_failure)
    : QObject(&tab),
      ranges_(ranges),
      range_(choice(texts_of(ranges))),
      control_(new SliderSpinRow({.minimum = all_of(ranges).minimum,
                                  .maximum = all_of(ranges).maximum,
                                  .initial = ranges.front().minimum,
                                  .step = 100,
                                  .page_step = 1000})),
      value_(new SettingsGroup<uint16_t>(
          tab, access, {}, {.write_back = WriteBack::changed, .on_failure = on_failure, .keep_in_limits = true})) {
    control_->spin()->setSuffix(texts.suffix);
    add_row(form, texts.label, control_);
    add_row(form, "Range:", range_);

    value_->add({}, control_);
    // The range may have changed while the tab was stopped. Until it has been read, all values are allowed, since
    // applying the old limits would change the output.
    connect(&tab, &PluginBase::started, this, [this] { set_limits(all_of(ranges_)); });
}

void OutputValue::set_visible(bool visible) {
    show_row(control_, visible);
    show_row(range_, visible);
}

OutputRange OutputValue::limits() const {
    const int selected = range_->currentIndex();
    return selected < 0 ? all_of(ranges_) : ranges_[selected];
}

void OutputValue::apply_limits() {
    set_limits(limits());
}

void OutputValue::set_limits(const OutputRange &limits) {
    value_->set_limits([&] { control_->set_range(limits.minimum, limits.maximum); });
}

LinkedOutput::LinkedOutput(PluginBase &tab, const LinkedOutputDevice &device, const Texts &texts, OnFailure on_failure)
    : kind_(new QButtonGroup(this)) {
    auto *form = new QFormLayout(this);
    form->setContentsMargins(0, 0, 0, 0);
    auto *enable = flag("Enable Output");
    auto *top = new QHBoxLayout;
    top->addWidget(enable);
    top->addStretch();
    for (const QString text : {"Voltage", "Current"}) {
        auto *button = named(new QRadioButton(text));
        kind_->addButton(button, kind_->buttons().size());
        top->addWidget(button);
    }
    form->addRow(top);

    voltage_ = new OutputValue(tab, form, device.voltage, texts.voltage, VOLTAGE_RANGES, on_failure);
    current_ = new OutputValue(tab, form, device.current, texts.current, CURRENT_RANGES, on_failure);
    voltage_->link(*current_);
    enabled_ = new SettingsGroup<bool>(tab, device.enabled, {}, {.on_failure = on_failure});
    enabled_->add({}, enable);
    add_ranges(tab, device);

    kind_->button(VOLTAGE_OUTPUT)->setChecked(true);
    current_->set_visible(false);
    connect(kind_, &QButtonGroup::idClicked, this, [this](int kind) {
        voltage_->set_visible(kind == VOLTAGE_OUTPUT);
        current_->set_visible(kind == CURRENT_OUTPUT);
        selected()->read(); // it has changed if the other one was set
        tell_limits();
    });
}

void LinkedOutput::add_ranges(PluginBase &tab, const LinkedOutputDevice &device) {
    named(voltage_->range(), "Voltage Range")->setCurrentText("0 - 10 V");
    named(current_->range(), "Current Range");
    using Ranges = LinkedOutputDevice::Ranges;
    auto *ranges = new SettingsGroup<Ranges>(tab, device.ranges, {},
                                             {.write_back = WriteBack::changed, .on_failure = OnFailure::ignore});
    ranges->add({}, &Ranges::voltage, voltage_->range())->add({}, &Ranges::current, current_->range());
    ranges->follow([this](const Ranges &) {
        voltage_->apply_limits();
        current_->apply_limits();
        tell_limits();
    });
    ranges->on_written([this](const Ranges &) { selected()->read(); });
}

OutputValue *LinkedOutput::selected() const {
    return kind_->checkedId() == VOLTAGE_OUTPUT ? voltage_ : current_;
}

void LinkedOutput::tell_limits() {
    const OutputRange limits = selected()->limits();
    emit limits_changed(limits.minimum, limits.maximum, selected() == voltage_ ? " mV" : " µA");
}
