#pragma once

#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"
#include "widgets/state_picture.h"

// Shows the level of a digital input as a picture and a word.
struct InputView {
    explicit InputView(int channel) : value(named(new FixedSizeLabel("-"), QString("Value %1").arg(channel))) {
        value->reserve({"High", "Low"});
    }

    void show(bool high) const {
        picture->show_state(high);
        value->setText(high ? "High" : "Low");
    }

    StatePicture *picture = new StatePicture({"plugin_system/plugins/industrial_digital_in_4/dio_vcc.bmp",
                                              "plugin_system/plugins/industrial_digital_in_4/dio_gnd.bmp"});
    FixedSizeLabel *value;
};
