#pragma once

#include <deque>

#include <QBoxLayout>

#include "core/numbers.h"
#include "plugin_system/parts/control_rows.h"
#include "widgets/plot_widget.h"

// Plots integers from a device, converted to a readable unit.
class ValuePlot : public QObject {
public:
    struct Curve {
        QString title;
        QColor color;
        int divisor;              // raw value per plotted unit; with 1, values stay integers
        ValueFormatter formatter; // of the legend
    };

    ValuePlot(const QString &y_title, const std::vector<Curve> &curves, const PlotOptions &options);

    void set_value(size_t curve, qint64 raw);
    PlotWidget *widget() const { return widget_; } // which owns this object

private:
    struct Newest {
        CurveValueWrapper value;
        int divisor;
    };

    std::deque<Newest> newest_;
    PlotWidget *widget_;
};

// One value of a device in a plot of its own.
struct Quantity {
    QString title;                           // in the legend
    QString y_title;                         // with the unit
    double resolution;                       // smallest meaningful step
    int divisor = 1;                         // see ValuePlot::Curve
    ValueFormatter formatter = plain_text(); // of the legend
    QColor color = Qt::red;
};

// The contents of a measuring device's tab: plots and, below them, rows of controls. One function fills the panel for
// all generations of a device that have the same API:
//
//     template <class Dev> void build(MeasuringPanel &panel, const Dev &device) {
//         panel.plot_value([device] { return device.get_temperature(); },
//                          {"Temperature", "Temperature [°C]", 0.01, 100, fixed_text(2, " °C")});
//     }
//
//     static const RegisterTab<MeasuringTab<QuorbletTemperature, build>> registered{"temperature"};
class MeasuringPanel : public ControlRows {
public:
    explicit MeasuringPanel(PluginBase &tab);

    // Polls a value and plots it. on_value gets the raw number, e.g. to show it elsewhere, too.
    template <class G, class F = Ignore>
    ValuePlot *plot_value(G getter, const Quantity &quantity, PlotOptions options = {}, int period_ms = 100,
                          F on_value = {});

    // Adds a plot that runs while the tab does. The options may add widgets to the legend's row.
    ValuePlot *add_plot(const QString &y_title, const std::vector<ValuePlot::Curve> &curves, PlotOptions options = {});
    ValuePlot *add_plot(const Quantity &quantity, PlotOptions options = {});
    // Starts a new row of plots, with an optional widget in between.
    void next_plot_row(QWidget *between = nullptr);

    void add_beside_plots(QWidget *widget) { plots_and_more_->addWidget(widget); }

private:
    explicit MeasuringPanel(PluginBase &tab, QHBoxLayout *plots_and_more);

    QHBoxLayout *const plots_and_more_;
    QVBoxLayout *const plot_rows_;
    QHBoxLayout *plot_row_;
};

template <class Dev, void (*build)(MeasuringPanel &, const Dev &)>
using MeasuringTab = PanelTab<MeasuringPanel, Dev, build>;

// fixed_text(2, " °C") formats 21.5 as "21.50 °C".
inline ValueFormatter fixed_text(int decimals, const QString &unit) {
    return [=](double value) { return fixed(value, decimals) + unit; };
}

template <class G, class F>
ValuePlot *MeasuringPanel::plot_value(G getter, const Quantity &quantity, PlotOptions options, int period_ms,
                                      F on_value) {
    ValuePlot *plot = add_plot(quantity, std::move(options));
    tab.poll(
        std::move(getter),
        [plot, on_value = std::move(on_value)](qint64 raw) {
            on_value(raw);
            plot->set_value(0, raw);
        },
        period_ms);
    return plot;
}
