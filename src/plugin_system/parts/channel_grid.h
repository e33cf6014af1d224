#pragma once

#include <QGridLayout>

#include "plugin_system/parts/settings.h"

// A column with the same controls for each channel. The labels are shown once per row.
//
//     auto *grid = new ChannelGrid;
//     for (int channel = 0; channel < 4; ++channel)
//         new SettingsGroup(tab, access(device, &Dev::get_led, &Dev::set_led, channel), grid->add_channel());
class ChannelGrid : public QWidget {
public:
    ChannelGrid();

    Place add_channel(); // titled "Channel 0" etc.; names its controls combo_mode_0 etc.
    void add_line();     // below the last row

private:
    QGridLayout *const grid_;
    QStringList labels_; // of the rows below the titles
    int channels_ = 0;
};
