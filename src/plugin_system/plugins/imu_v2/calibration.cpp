#include "plugin_system/plugins/imu_v2/calibration.h"

#include <QFormLayout>
#include <QTextBrowser>

#include "widgets/color_frame.h"
#include "widgets/controls.h"

namespace imu_v2 {

namespace {

const char *const HELP = R"(
<p><b>General:</b></p>
<p>The %1 calibrates itself continuously while it is used, so there is no calibration procedure to start. Accelerometer
and gyroscope are calibrated at the factory. The magnetometer has to be calibrated again each time the %1 has been
switched on.</p>
<p>To avoid that, you can save the calibration to the flash of the %1, which loads it at every start. It can be saved
only while all sensors are fully calibrated.</p>
<p><b>Calibration values:</b></p>
<ul><li>green = fully calibrated,</li><li>yellow = calibration OK,</li><li>orange = calibration recommended and</li>
<li>red = not calibrated.</li></ul>
<p><b>Accelerometer:</b> Hold the %1 in six different stable positions for a few seconds each, and move it slowly
between them. Each axis has to be perpendicular to the ground in at least one position.</p>
<p><b>Magnetometer:</b> Make random movements, for example write a figure 8 in the air.</p>
<p><b>Gyroscope:</b> Keep the %1 in one stable position for several seconds.</p>
<p><b>System:</b> Wait until the system has stabilised, with only small movements.</p>
)";

const QColor LEVEL_COLORS[] = {Qt::red, {255, 160, 0}, Qt::yellow, Qt::darkGreen};
constexpr int FULLY_CALIBRATED = 0xff;

struct Level {
    const char *name;
    int shift; // of its two bits
};
constexpr Level LEVELS[] = {{"Accelerometer", 2}, {"Magnetometer", 0}, {"Gyroscope", 4}, {"System", 6}};

} // namespace

Calibration::Calibration(PluginBase &tab, const FusionDevice &device)
    : TabDialog(tab, "IMU Calibration"), save_(named(new QPushButton("Save Calibration"))) {
    setAttribute(Qt::WA_DeleteOnClose);
    auto *help = new QTextBrowser;
    help->setHtml(QString(HELP).arg(device.short_name));
    auto *levels = new QFormLayout;
    for (size_t i = 0; i < levels_.size(); ++i)
        levels_[i] = add_row(levels, LEVELS[i].name, new ColorFrame(15, 15, LEVEL_COLORS[0]));

    save_->setEnabled(false);
    connect(save_, &QPushButton::clicked, this, [this, device] {
        queue(device.save_calibration, [this](bool saved) {
            if (saved)
                save_->setText("Save Calibration Again");
        });
    });
    auto *close = named(new QPushButton("Close"));
    connect(close, &QPushButton::clicked, this, &QDialog::close);
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(save_);
    buttons->addWidget(close);

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(help, 1);
    layout->addLayout(levels);
    layout->addLayout(buttons);
    resize(540, 620);
    poll(device.read, [this](const Reading &reading) { show_status(reading.calibration_status); }, 100);
}

void Calibration::show_status(int status) {
    for (size_t i = 0; i < levels_.size(); ++i)
        levels_[i]->set_color(LEVEL_COLORS[status >> LEVELS[i].shift & 3]);
    enable_keeping_focus(save_, status == FULLY_CALIBRATED);
}

} // namespace imu_v2
