#include "measuring_panel.h"

ValuePlot::ValuePlot(const QString &y_title, const std::vector<Curve> &curves, const PlotOptions &options) {
    std::vector<CurveConfig> configs;
    for (const Curve &curve : curves) {
        Newest &newest = newest_.emplace_back();
        newest.divisor = curve.divisor;
        configs.push_back({curve.title, curve.color, &newest.value, curve.formatter});
    }
    widget_ = new PlotWidget(y_title, std::move(configs), options);
    setParent(widget_);
}

void ValuePlot::set_value(size_t curve, qint64 raw) {
    Newest &newest = newest_.at(curve);
    newest.value.set_value(newest.divisor == 1 ? PlotValue(raw) : PlotValue(double(raw) / newest.divisor));
}

MeasuringPanel::MeasuringPanel(PluginBase &tab)
    : tab(tab),
      rows_(new QVBoxLayout(this)),
      plots_and_more_(new QHBoxLayout),
      plot_rows_(new QVBoxLayout),
      line_(new QFrame) {
    (new QVBoxLayout(&tab))->addWidget(this);
    rows_->setContentsMargins(0, 0, 0, 0);
    rows_->addLayout(plots_and_more_, 1);
    plots_and_more_->addLayout(plot_rows_, 1);
    next_plot_row();

    line_->setFrameShape(QFrame::HLine);
    line_->setFrameShadow(QFrame::Sunken);
    line_->hide();
    rows_->addWidget(line_);
}

ValuePlot *MeasuringPanel::add_plot(const QString &y_title, const std::vector<ValuePlot::Curve> &curves,
                                    PlotOptions options) {
    auto *plot = new ValuePlot(y_title, curves, options);
    plot_row_->addWidget(plot->widget());
    connect(&tab, &PluginBase::started, plot, [plot] { plot->widget()->set_stop(false); });
    connect(&tab, &PluginBase::stopped, plot, [plot] { plot->widget()->set_stop(true); });
    return plot;
}

ValuePlot *MeasuringPanel::add_plot(const Quantity &quantity, PlotOptions options) {
    options.y_resolution = quantity.resolution;
    return add_plot(quantity.y_title, {{quantity.title, Qt::red, quantity.divisor, quantity.formatter}},
                    std::move(options));
}

void MeasuringPanel::next_plot_row() {
    plot_row_ = new QHBoxLayout;
    plot_row_->setSpacing(20); // or one plot's legend runs into the next one's button
    plot_rows_->addLayout(plot_row_);
}

void MeasuringPanel::add_control(const Control &control) {
    if (!control_row_) {
        line_->show();
        next_control_row();
    }
    if (control_row_->count() > 0)
        control_row_->addStretch();

    if (!control.label.isEmpty()) {
        auto *label = new QLabel(control.label);
        label->setBuddy(control.widget);
        control_row_->addWidget(label);
        named(control.widget, control.label);
    }
    control_row_->addWidget(control.widget);
}

void MeasuringPanel::center_controls() {
    control_row_->insertStretch(0);
    control_row_->addStretch();
}

void MeasuringPanel::next_control_row() {
    control_row_ = new QHBoxLayout;
    rows_->addLayout(control_row_);
}

SettingsGroup *MeasuringPanel::add_settings(const std::vector<Control> &controls, std::function<Values()> read,
                                            std::function<void(const Values &)> write, SettingsOptions options) {
    for (const Control &control : controls)
        add_control(control);
    return new SettingsGroup(tab, controls, std::move(read), std::move(write), std::move(options));
}
