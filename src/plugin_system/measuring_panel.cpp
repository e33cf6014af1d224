#include "measuring_panel.h"

ValuePlot::ValuePlot(const QString &y_title, const std::vector<Curve> &curves, const PlotOptions &options) {
    std::vector<CurveConfig> configs;
    for (const Curve &curve : curves)
        configs.push_back({curve.title, curve.color, &values_.emplace_back(), curve.formatter});
    widget_ = new PlotWidget(y_title, std::move(configs), options);
    setParent(widget_);
}

MeasuringPanel::MeasuringPanel(PluginBase &tab)
    : tab(tab), rows_(new QVBoxLayout(this)), plots_and_more_(new QHBoxLayout), plot_rows_(new QVBoxLayout) {
    (new QVBoxLayout(&tab))->addWidget(this);
    rows_->setContentsMargins(0, 0, 0, 0);
    rows_->addLayout(plots_and_more_, 1);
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
    return add_plot(quantity.y_title, {{quantity.title, Qt::red, quantity.formatter}}, std::move(options));
}

void MeasuringPanel::next_plot_row() {
    plot_row_ = new QHBoxLayout;
    plot_rows_->addLayout(plot_row_);
}

QHBoxLayout *MeasuringPanel::add_control_row() {
    if (!std::exchange(has_controls_, true)) {
        auto *line = new QFrame;
        line->setFrameShape(QFrame::HLine);
        line->setFrameShadow(QFrame::Sunken);
        rows_->addWidget(line);
    }
    auto *row = new QHBoxLayout;
    rows_->addLayout(row);
    return row;
}
