#include "switched_outputs.h"

#include <QPushButton>

#include "widgets/controls.h"
#include "widgets/value_control.h"

SwitchedOutputs::SwitchedOutputs(PluginBase &tab, const OutputDevice &device, const std::vector<Channel> &channels)
    : QObject(&tab), tab_(tab), device_(device) {
    std::vector<Monoflop::Channel> monoflops;
    for (const auto &[number, pictures] : channels) {
        const auto name = [number = number](const QString &text) { return QString("%1 %2").arg(text).arg(number); };
        outputs_.push_back({
            .channel = number,
            .picture = new StatePicture(pictures),
            .button = named(new Growing<QPushButton>, name(device_.verb)),
            .monoflop_value =
                named(choice_of_values({{device_.on, true}, {device_.off, false}}), name("Monoflop Value")),
            .monoflop_time = named(new QDoubleSpinBox, name("Monoflop Time")),
        });
        monoflops.push_back({number, outputs_.back().monoflop_value, outputs_.back().monoflop_time});
    }
    for (Output &output : outputs_) {
        output.button->reserve({device_.verb + " " + device_.on, device_.verb + " " + device_.off});
        show(output, false);
        connect(output.button, &QPushButton::clicked, this, [this, &output] { toggle(output); });
    }

    connect(&tab, &PluginBase::started, this, &SwitchedOutputs::read);
    monoflop_ = new Monoflop(tab, device_.monoflop, monoflops, [this](int channel, int value) {
        for (Output &output : outputs_) {
            if (output.channel == channel)
                show(output, value != 0);
        }
    });
}

void SwitchedOutputs::read() {
    tab_.read_for(this, device_.read, [this, number = ++reads_](const std::vector<bool> &states) {
        // An output that was switched since then has another state now, which the next answer tells.
        if (number != reads_)
            return;
        for (size_t i = 0; i < std::min(states.size(), outputs_.size()); ++i)
            show(outputs_[i], states[i]);
    });
}

void SwitchedOutputs::show(Output &output, bool on) {
    output.on = on;
    output.picture->show_state(on);
    output.button->setText(device_.verb + " " + (on ? device_.off : device_.on));
}

void SwitchedOutputs::toggle(Output &output) {
    const bool on = !output.on;
    show(output, on);
    if (monoflop_->active(output.channel) && !device_.write_ends_monoflop()) {
        // A monoflop without length, which flips to the state that is wanted and tells so.
        tab_.queue([start = device_.monoflop.start, channel = output.channel, on] { start(channel, !on, 0); });
        return;
    }
    tab_.queue([write = device_.write, channel = output.channel, on] { write(channel, on); }, Ignore{},
               device_.on_failure);
    read();
}
