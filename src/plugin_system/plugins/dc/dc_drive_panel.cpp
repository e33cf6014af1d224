#include "plugin_system/plugins/dc/dc_drive_panel.h"

#include <cstdlib>

#include <QRadioButton>

DcDrivePanel::DcDrivePanel(PluginBase &tab)
    : SpeedPanel(tab, new SpeedoMeter({{32767, 5000}}, "Forward", "Backward")),
      message(new OnceMessage(this)),
      velocity_(new FixedSizeLabel("0 (0%)")) {}

QButtonGroup *DcDrivePanel::add_drive_modes() {
    auto *buttons = new QButtonGroup(this);
    auto *modes = new QWidget;
    auto *row = new QHBoxLayout(modes);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(new QLabel("Drive Mode:"));
    for (const QString text : {"Drive/Brake", "Drive/Coast"}) {
        auto *mode = named(new QRadioButton(text));
        buttons->addButton(mode, buttons->buttons().size());
        row->addWidget(mode);
    }
    row->addStretch();
    below_sliders->addWidget(modes);
    return buttons;
}

void DcDrivePanel::show_velocity(int velocity) {
    dial->set_velocity(velocity);
    velocity_->setText(QString("%1 (%2%)").arg(velocity).arg(fixed(std::abs(velocity) * 100 / 32768.0, 1)));
}
