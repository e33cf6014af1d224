#include "plugin_system/parts/switched_outputs.h"

#include <QPushButton>

#include "widgets/controls.h"

SwitchedOutputs::SwitchedOutputs(PluginBase &tab, const OutputDevice &device, const std::vector<Channel> &channels)
    : QObject(&tab), tab_(tab), device_(device), states_(tab) {
    std::vector<Monoflop::Channel> monoflops;
    for (const auto &[number, pictures, title] : channels) {
        monoflops.push_back(Monoflop::make_channel(number, title, device_.on, device_.off));
        auto *button = named(new Growing<QPushButton>, QString("%1 %2").arg(device_.verb).arg(number));
        outputs_.push_back({monoflops.back(), new StatePicture(pictures), button, title});
    }
    for (Output &output : outputs_) {
        output.button->reserve({device_.verb + " " + device_.on, device_.verb + " " + device_.off});
        show(output, false);
        output.picture->show_nothing(); // until the state is known
        connect(output.button, &QPushButton::clicked, this, [this, &output] { toggle(output); });
    }

    connect(&tab, &PluginBase::started, this, &SwitchedOutputs::read);
    monoflop_ = new Monoflop(tab, device_.monoflop, monoflops, [this](int channel, int value) {
        for (Output &output : outputs_) {
            if (output.monoflop.number == channel)
                show(output, value != 0);
        }
        // An answer and a report that arrive together may be handled in either order, so the older one may be shown.
        is_reported_ = true;
        if (tab_.is_started() && !states_.is_pending())
            read();
    });
}

void SwitchedOutputs::read() {
    is_reported_ = false;
    states_.ask(device_.read, [this](const std::vector<bool> &states) {
        for (size_t i = 0; i < std::min(states.size(), outputs_.size()); ++i)
            show(outputs_[i], states[i]);
        if (is_reported_ && tab_.is_started())
            read();
    });
}

void SwitchedOutputs::show(Output &output, bool on) {
    output.on = on;
    output.picture->show_state(on);
    output.button->setText(device_.verb + " " + (on ? device_.off : device_.on));
    output.button->setAccessibleName((output.button->text() + " " + output.title).trimmed());
}

void SwitchedOutputs::toggle(Output &output) {
    const bool on = !output.on;
    show(output, on);
    if (monoflop_->active(output.monoflop.number) && !device_.write_ends_monoflop()) {
        // Starts a monoflop of 0 ms, which switches to the wanted state at once and reports it.
        tab_.queue([start = device_.monoflop.start, channel = output.monoflop.number, on] { start(channel, !on, 0); });
    } else {
        tab_.queue([write = device_.write, channel = output.monoflop.number, on] { write(channel, on); }, Ignore{},
                   device_.on_failure);
    }
    read();
}
