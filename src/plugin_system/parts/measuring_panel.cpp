#include "plugin_system/parts/measuring_panel.h"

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

MeasuringPanel::MeasuringPanel(PluginBase &tab) : MeasuringPanel(tab, new QHBoxLayout) {}

MeasuringPanel::MeasuringPanel(PluginBase &tab, QHBoxLayout *plots_and_more)
    : ControlRows(tab, plots_and_more), plots_and_more_(plots_and_more), plot_rows_(new QVBoxLayout) {
    plots_and_more_->addLayout(plot_rows_, 1);
    next_plot_row();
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
    return add_plot(quantity.y_title, {{quantity.title, quantity.color, quantity.divisor, quantity.formatter}},
                    std::move(options));
}

void MeasuringPanel::next_plot_row(QWidget *between) {
    if (between)
        plot_rows_->addWidget(between);
    plot_row_ = new QHBoxLayout;
    plot_row_->setSpacing(20); // keeps a plot's legend apart from the next plot's button
    plot_rows_->addLayout(plot_row_);
}
