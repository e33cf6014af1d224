#pragma once

#include <deque>

#include <QBoxLayout>

#include "core/numbers.h"
#include "plugin_system/parts/control_rows.h"
#include "widgets/plot_widget.h"

// A plot of a device's numbers. They are whole numbers; the plot shows them in a unit that people use.
class ValuePlot : public QObject {
public:
    struct Curve {
        QString title;
        QColor color;
        int divisor;              // device's numbers in a unit; with 1 they stay whole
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
    int divisor = 1;                         // as of a curve
    ValueFormatter formatter = plain_text(); // of the legend
    QColor color = Qt::red;
};

// What the tab of a measuring device consists of: plots of its values and, below them, rows of controls. A device kind
// fills the panel with a function, which serves every generation that has the same functions:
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

    // Polls a value and plots it. on_value gets the device's own number, for what else shows it.
    template <class G, class F = Ignore>
    ValuePlot *plot_value(G getter, const Quantity &quantity, PlotOptions options = {}, int period_ms = 100,
                          F on_value = {});

    // A plot that runs while the tab does. Its options name the widgets to show in the legend's row.
    ValuePlot *add_plot(const QString &y_title, const std::vector<ValuePlot::Curve> &curves, PlotOptions options = {});
    ValuePlot *add_plot(const Quantity &quantity, PlotOptions options = {});
    // The plots after this stand below those before.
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

// "21.50 °C" for 2, " °C".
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
