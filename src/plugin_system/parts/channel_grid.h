#pragma once

#include <QGridLayout>

#include "plugin_system/parts/settings.h"

// The same controls for each channel, in columns. Each row has its label once.
//
//     auto *grid = new ChannelGrid;
//     for (int channel = 0; channel < 4; ++channel)
//         new SettingsGroup(tab, access(device, &Dev::get_led, &Dev::set_led, channel), grid->add_channel());
class ChannelGrid : public QWidget {
public:
    ChannelGrid();

    Place add_channel(); // "Channel 0" and so on; "Mode:" becomes combo_mode_0 there
    void add_line();     // below what there is

private:
    QGridLayout *const grid_;
    QStringList labels_; // of the rows below the titles
    int channels_ = 0;
};
