#pragma once

#include <functional>
#include <vector>

#include "plugin_system/parts/monoflop.h"
#include "plugin_system/parts/question.h"
#include "widgets/fixed_size_label.h"
#include "widgets/state_picture.h"

class QPushButton;

// Access to a device's outputs. The functions run in the background.
struct OutputDevice {
    std::function<std::vector<bool>()> read; // in the order of the channels
    std::function<void(int channel, bool on)> write;
    MonoflopPort monoflop;
    QString verb = "Switch", on = "On", off = "Off"; // for the texts
    OnFailure on_failure = OnFailure::count;         // of write
    // False for old firmware, where a monoflop keeps running after its output was switched. Called in the GUI thread.
    std::function<bool()> write_ends_monoflop = [] { return true; };
};

// The outputs of a device: each has a picture of its state, a button that switches it and the inputs for its monoflop.
// The button says what a click does, so it reads "Switch On" while the output is off. Tabs place the widgets.
class SwitchedOutputs : public QObject {
public:
    struct Output {
        Monoflop::Channel monoflop;
        StatePicture *picture;
        Growing<QPushButton> *button;
        QString title;
        bool on = false;
    };
    struct Channel {
        int number;
        StatePicture::Files pictures;
        QString title = {}; // for screen readers; empty for a single output
    };

    SwitchedOutputs(PluginBase &tab, const OutputDevice &device, const std::vector<Channel> &channels);

    const std::vector<Output> &outputs() const { return outputs_; }
    Monoflop &monoflop() const { return *monoflop_; }
    void read(); // the states, as each start of the tab does

private:
    void show(Output &output, bool on);
    void toggle(Output &output);

    PluginBase &tab_;
    const OutputDevice device_;
    std::vector<Output> outputs_;
    Monoflop *monoflop_;
    Question states_;          // asked again after each switch, since earlier answers are stale
    bool is_reported_ = false; // a monoflop has ended since the last read began, which is then repeated
};
