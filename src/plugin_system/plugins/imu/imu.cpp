#include "bindings/quorb_imu.h"

#include <array>

#include <QGridLayout>
#include <QPushButton>
#include <QVBoxLayout>

#include "core/numbers.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/parts/main_board_actions.h"
#include "plugin_system/parts/settings.h"
#include "plugin_system/plugins/imu/calibrate_window.h"
#include "plugin_system/plugins/imu/orientation_view.h"
#include "plugin_system/plugins/imu/value_label.h"
#include "widgets/controls.h"
#include "widgets/plot_widget.h"

namespace imu {

namespace {

// A sensor's values in the result of get_all_data().
struct Sensor {
    size_t first, count;
    double divisor; // raw value per unit
    QString title, unit;
    double resolution;
};

const Sensor ACCELERATION{0, 3, 1, "Acceleration", "mg", 5};
const Sensor MAGNETIC_FIELD{3, 3, 10, "Magnetic Field", "µT", 5};
const Sensor ANGULAR_VELOCITY{6, 3, 14.375, "Angular Velocity", "°/s", 0.05};
const Sensor TEMPERATURE{9, 1, 100, "Temperature", "°C", 0.01};

} // namespace

class IMU final : public DeviceTab<QuorbIMU> {
public:
    IMU(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

private:
    void destroy() override { destroyed_ = true; }

    QLayout *make_values();
    QLayout *make_controls();
    QLayout *make_orientation_view();
    PlotWidget *make_plot(const Sensor &sensor);
    void show_all_data(const QuorbIMU::AllData &data);
    void switch_leds();

    std::array<CurveValueWrapper, 10> values_;
    std::array<QLabel *, 10> value_labels_;
    std::array<QLabel *, 3> orientation_labels_;
    std::optional<QuorbIMU::Orientation> orientation_;
    OrientationView *view_;
    QLabel *hint_;
    QPushButton *leds_, *clear_graphs_;
    bool destroyed_ = false;
};

IMU::IMU(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
    auto *left = new QVBoxLayout;
    left->addLayout(make_values());
    left->addLayout(make_controls());
    left->addStretch();
    auto *lower = new QHBoxLayout;
    lower->addLayout(left);
    lower->addLayout(make_orientation_view(), 1);
    lower->addWidget(make_plot(TEMPERATURE), 1);
    auto *upper = new QHBoxLayout;
    for (const Sensor *sensor : {&ANGULAR_VELOCITY, &ACCELERATION, &MAGNETIC_FIELD})
        upper->addWidget(make_plot(*sensor));
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addLayout(upper, 1);
    layout->addLayout(lower, 1);

    if (firmware_version() >= Version{2, 3, 1})
        add_status_led(*this, device);
    add_reset(*this, device);

    poll([device = device] { return device.get_all_data(); }, [this](const auto &data) { show_all_data(data); }, 100);
    poll([device = device] { return device.get_orientation(); },
         [this](const auto &orientation) { orientation_ = orientation; }, 100);
    poll([device = device] { return device.get_quaternion(); },
         [this](const auto &q) { view_->update_orientation({q.w, q.x, q.y, q.z}); }, 50);
}

QLayout *IMU::make_values() {
    auto *grid = new QGridLayout;
    const auto add_row = [&](const QString &title, const QString &axes, const QString &unit, QLabel **labels) {
        const int row = grid->rowCount();
        grid->addWidget(new QLabel(axes.isEmpty() ? title + ':' : title + " (" + axes + "):"), row, 0);
        const QStringList names = axes.split('/');
        for (int i = 0; i < names.size(); ++i) {
            labels[i] = make_value_label(title + ' ' + names[i], "-XXXX.X");
            grid->addWidget(labels[i], row, 1 + i);
        }
        grid->addWidget(new QLabel(unit), row, 4);
    };
    add_row("Orientation", "R/P/Y", "°", orientation_labels_.data());
    for (const Sensor *sensor : {&MAGNETIC_FIELD, &ACCELERATION, &ANGULAR_VELOCITY, &TEMPERATURE})
        add_row(sensor->title, sensor->count == 3 ? "X/Y/Z" : "", sensor->unit, &value_labels_[sensor->first]);
    return grid;
}

QLayout *IMU::make_controls() {
    auto *grid = new QGridLayout;
    const auto place = [grid](const QString &label, QWidget *control, const QString &) {
        auto *caption = new QLabel(label);
        caption->setBuddy(named(control, label));
        grid->addWidget(caption, 0, 0);
        grid->addWidget(control, 0, 1);
    };
    (new SettingsGroup(*this, access(device, &QuorbIMU::get_convergence_speed, &QuorbIMU::set_convergence_speed),
                       place))
        ->add("Convergence Speed:", number(0, 65535, 30));

    leds_ = named(new QPushButton("Turn LEDs Off"));
    connect(leds_, &QPushButton::clicked, this, &IMU::switch_leds);
    clear_graphs_ = named(new QPushButton("Clear Graphs"));
    auto *save_orientation = named(new QPushButton("Save Orientation"));
    connect(save_orientation, &QPushButton::clicked, this, [this] {
        view_->save_orientation();
        hint_->hide();
    });
    auto *calibrate = make_dialog_button("Calibrate", [this] {
        auto *window = new CalibrateWindow(*this, device);
        // The tab is stopped meanwhile, so that measurements have the board to themselves.
        connect(window, &TabDialog::opened, this, [this] { run_stop(); });
        connect(window, &TabDialog::closed, this, [this] {
            if (!destroyed_ && plugin_state() != PLUGIN_STATE_PAUSED)
                run_start();
        });
        return window;
    });
    grid->addWidget(leds_, 1, 0);
    grid->addWidget(clear_graphs_, 1, 1);
    grid->addWidget(calibrate, 2, 0);
    grid->addWidget(save_orientation, 2, 1);
    return grid;
}

QLayout *IMU::make_orientation_view() {
    view_ = new OrientationView("imu");
    view_->setMinimumSize(150, 150);
    hint_ = new QLabel("Position your IMU Quorb as shown in the image above, then press \"Save Orientation\".");
    hint_->setWordWrap(true);
    hint_->setAlignment(Qt::AlignCenter);
    auto *layout = new QVBoxLayout;
    layout->addWidget(view_, 1);
    layout->addWidget(hint_);
    return layout;
}

PlotWidget *IMU::make_plot(const Sensor &sensor) {
    CurveValueWrapper *values = &values_[sensor.first];
    std::vector<CurveConfig> curves{
        {"X", Qt::red, values}, {"Y", Qt::darkGreen, values + 1}, {"Z", Qt::blue, values + 2}};
    if (sensor.count == 1)
        curves = {{"t", Qt::red, values}};
    auto *plot = new PlotWidget(QString("%1 [%2]").arg(sensor.title, sensor.unit), std::move(curves),
                                {.clear_button = clear_graphs_,
                                 .key = sensor.count == 1 ? PlotOptions::no_key : PlotOptions::right_no_icon,
                                 .y_resolution = sensor.resolution});
    plot->setMinimumSize(250, 250);
    plot->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Ignored); // two rows fit into the initial window
    connect(this, &PluginBase::started, plot, [plot] { plot->set_stop(false); });
    connect(this, &PluginBase::stopped, plot, [plot] { plot->set_stop(true); });
    return plot;
}

void IMU::show_all_data(const QuorbIMU::AllData &data) {
    const auto numbers = std::apply([](auto... numbers) { return std::array{numbers...}; }, data.as_tuple());
    for (const Sensor *sensor : {&ACCELERATION, &MAGNETIC_FIELD, &ANGULAR_VELOCITY, &TEMPERATURE}) {
        for (size_t i = sensor->first; i < sensor->first + sensor->count; ++i) {
            const double value = numbers[i] / sensor->divisor;
            values_[i].set_value(sensor->divisor == 1 ? PlotValue(numbers[i]) : PlotValue(value));
            if (orientation_) // so that all labels change together
                value_labels_[i]->setText(fixed(value, 1));
        }
    }
    if (!orientation_)
        return;
    const int angles[] = {orientation_->roll, orientation_->pitch, orientation_->yaw};
    for (size_t i = 0; i < orientation_labels_.size(); ++i)
        orientation_labels_[i]->setText(fixed(angles[i] / 100.0, 1));
}

void IMU::switch_leds() {
    const bool on = leds_->text().contains("On"); // the text may contain an "&" for a keyboard shortcut
    leds_->setText(on ? "Turn LEDs Off" : "Turn LEDs On");
    queue([device = device, on] { on ? device.leds_on() : device.leds_off(); }, Ignore{}, OnFailure::report);
}

static const RegisterTab<IMU> registered{"imu"};

} // namespace imu
