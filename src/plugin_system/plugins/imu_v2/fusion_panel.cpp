#include "plugin_system/plugins/imu_v2/fusion_panel.h"

#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>
#include <QVBoxLayout>

#include "core/numbers.h"
#include "plugin_system/parts/detached_view.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/plugins/imu/orientation_view.h"
#include "plugin_system/plugins/imu/value_label.h"
#include "plugin_system/plugins/imu_v2/calibration.h"
#include "widgets/plot_widget.h"

using imu::OrientationView;

namespace imu_v2 {

namespace {

constexpr int PLOT_INTERVAL_MS = 100;

struct Component {
    const char *name;
    QColor color;
};
const std::vector<Component> AXES{{"X", Qt::red}, {"Y", Qt::darkGreen}, {"Z", Qt::blue}};

struct Quantity {
    const char *title, *unit;
    double divisor; // raw value per unit
    std::vector<Component> components;
};
const Quantity QUANTITIES[] = {
    {"Acceleration", "m/s²", 100, AXES},
    {"Magnetic Field", "µT", 16, AXES},
    {"Angular Velocity", "°/s", 16, AXES},
    {"Euler Angle", "°", 16, {{"H", Qt::red}, {"R", Qt::darkGreen}, {"P", Qt::blue}}},
    {"Quaternion", "", 16383, {{"W", Qt::magenta}, {"X", Qt::red}, {"Y", Qt::darkGreen}, {"Z", Qt::blue}}},
    {"Linear Acceleration", "m/s²", 100, AXES},
    {"Gravity Vector", "m/s²", 100, AXES},
    {"Temperature", "°C", 1, {{"", Qt::magenta}}},
};
constexpr int QUATERNION = 12; // index of its first value

} // namespace

FusionPanel::FusionPanel(PluginBase &tab, const FusionDevice &device)
    : view_(new OrientationView(device.kind)),
      detached_view_(new DetachedView(tab, {"Detach 3D View", "3D View - " + device.full_name, {200, 200}, {500, 500}},
                                      [this, kind = device.kind] {
                                          auto *view = new OrientationView(kind);
                                          view->copy_saved_orientation(*view_);
                                          return view;
                                      })),
      clear_graphs_(named(new QPushButton("Clear Graphs"))),
      controls_(new QVBoxLayout) {
    view_->setFixedSize(200, 200);
    auto *hint = new QLabel("Position your " + device.full_name +
                            " as shown in the image to the right. Press \"Save Orientation\" to start an animation of "
                            "your IMU.");
    hint->setWordWrap(true);
    auto *save_orientation = named(new QPushButton("Save Orientation"));
    connect(save_orientation, &QPushButton::clicked, this, [this, hint] {
        view_->save_orientation();
        if (auto *detached = static_cast<OrientationView *>(detached_view_->view()))
            detached->save_orientation();
        hint->hide();
    });

    auto *calibration = make_dialog_button("Calibration", [&tab, device] { return new Calibration(tab, device); });

    auto *cbe = new CallbackEmulator(
        this, device.read, [this](const Reading &reading) { show_reading(reading); },
        [&tab](const Failure &failure) { tab.handle_failure(failure); });
    connect(detached_view_, &DetachedView::started, cbe, [cbe] { cbe->set_period(PLOT_INTERVAL_MS / 2); });
    connect(detached_view_, &DetachedView::stopped, cbe, [cbe] { cbe->set_period(0); });

    auto *beside_view = new QVBoxLayout;
    for (QWidget *widget : std::initializer_list<QWidget *>{save_orientation, detached_view_->button(), calibration,
                                                            clear_graphs_, hint}) {
        widget->setFixedWidth(view_->width());
        beside_view->addWidget(widget);
    }
    beside_view->addStretch();
    auto *view_row = new QHBoxLayout;
    view_row->addLayout(beside_view);
    view_row->addWidget(view_, 0, Qt::AlignTop);
    controls_->addLayout(view_row);
    controls_->addStretch();
    auto *layout = new QHBoxLayout(this);
    layout->addWidget(make_value_table(tab), 1);
    layout->addLayout(controls_);
}

void FusionPanel::add_control(QWidget *control) {
    controls_->insertWidget(controls_->count() - 1, control);
}

QWidget *FusionPanel::make_value_table(PluginBase &tab) {
    auto *timer = new QTimer(this); // shared by all plots
    timer->setTimerType(Qt::PreciseTimer);
    timer->setInterval(PLOT_INTERVAL_MS);
    connect(&tab, &PluginBase::started, timer, qOverload<>(&QTimer::start));
    connect(&tab, &PluginBase::stopped, timer, &QTimer::stop);

    auto *table = new QWidget;
    table->setPalette(QPalette(Qt::black, Qt::white)); // the plots have light backgrounds in any theme
    auto *grid = new QGridLayout(table);
    grid->setContentsMargins(0, 0, 0, 0);
    grid->setVerticalSpacing(0);
    grid->setColumnMinimumWidth(2, 75);
    grid->setColumnStretch(4, 1);
    int row = 0;
    for (const Quantity &quantity : QUANTITIES) {
        const int rows = int(quantity.components.size());
        const QColor background = (&quantity - QUANTITIES) % 2 == 0 ? QColor(240, 240, 240) : QColor(Qt::white);
        auto *stripe = new QWidget;
        stripe->setPalette(background);
        stripe->setAutoFillBackground(true);
        grid->addWidget(stripe, row, 0, rows, 5);
        grid->addWidget(new QLabel(quantity.title), row, 0, rows, 1);
        for (const Component &component : quantity.components) {
            labels_[row] = imu::make_value_label(QString("%1 %2").arg(quantity.title, component.name), "-0000.00");
            grid->addWidget(new QLabel(component.name), row, 1);
            grid->addWidget(labels_[row], row, 2, Qt::AlignRight);
            grid->addWidget(new QLabel(quantity.unit), row, 3);

            auto *plot = new PlotWidget("", {{"", component.color, &values_[row]}},
                                        {.clear_button = clear_graphs_,
                                         .x_scale_visible = false,
                                         .y_scale_visible = false,
                                         .curve_outer_border_visible = false,
                                         .curve_motion = PlotOptions::smooth,
                                         .canvas_color = background,
                                         .external_timer = timer,
                                         .key = PlotOptions::no_key,
                                         .curve_start = PlotOptions::right,
                                         .y_resolution = 0.01});
            plot->setMinimumSize(100, 15);
            plot->setMaximumHeight(25);
            connect(&tab, &PluginBase::started, plot, [plot] { plot->set_stop(false); });
            connect(&tab, &PluginBase::stopped, plot, [plot] { plot->set_stop(true); });
            grid->addWidget(plot, row++, 4);
        }
    }
    auto *area = new QScrollArea;
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    area->setWidget(table);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    area->setMinimumWidth(table->minimumSizeHint().width() + area->verticalScrollBar()->sizeHint().width());
    return area;
}

void FusionPanel::show_reading(const Reading &reading) {
    const auto &raw = reading.values;
    const auto component = [&](int i) { return float(raw[QUATERNION + i]) / 16383; };
    const QQuaternion orientation(component(0), component(1), component(2), component(3));
    view_->update_orientation(orientation);
    if (auto *detached = static_cast<OrientationView *>(detached_view_->view()))
        detached->update_orientation(orientation);

    if (!std::exchange(show_values_, !show_values_))
        return;
    size_t i = 0;
    for (const Quantity &quantity : QUANTITIES) {
        for (size_t end = i + quantity.components.size(); i < end; ++i) {
            const double value = raw[i] / quantity.divisor;
            values_[i].set_value(value);
            labels_[i]->setText(fixed(value, 2));
        }
    }
}

} // namespace imu_v2
