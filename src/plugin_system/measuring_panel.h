#pragma once

#include <deque>

#include <QBoxLayout>

#include "core/numbers.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/settings_group.h"
#include "widgets/plot_widget.h"

// A plot and the newest values of its curves.
class ValuePlot : public QObject {
public:
    struct Curve {
        QString title;
        QColor color;
        ValueFormatter formatter; // of the legend
    };

    ValuePlot(const QString &y_title, const std::vector<Curve> &curves, const PlotOptions &options);

    void set_value(size_t curve, PlotValue value) { values_.at(curve).set_value(value); }
    PlotWidget *widget() const { return widget_; } // which owns this object

private:
    std::deque<CurveValueWrapper> values_;
    PlotWidget *widget_;
};

// One value of a device in a plot of its own.
struct Quantity {
    QString title;                           // in the legend
    QString y_title;                         // with the unit
    double resolution;                       // smallest meaningful step
    int divisor = 1;                         // device's numbers in a unit; with 1 they stay whole
    ValueFormatter formatter = plain_text(); // of the legend

    PlotValue scale(qint64 raw) const { return divisor == 1 ? PlotValue(raw) : PlotValue(double(raw) / divisor); }
};

// What the tab of a measuring device consists of: plots of its values and, below them, rows of settings. A device kind
// fills the panel with a function, which serves every generation that has the same functions:
//
//     template <class Dev> void build(MeasuringPanel &panel, const Dev &device) {
//         panel.plot_value([device] { return device.get_temperature(); },
//                          {"Temperature", "Temperature [°C]", 0.01, 100, fixed_text(2, " °C")});
//     }
//
//     static const RegisterTab<MeasuringTab<QuorbletTemperature, build>> registered{"temperature"};
class MeasuringPanel : public QWidget {
public:
    explicit MeasuringPanel(PluginBase &tab);

    PluginBase &tab; // to poll, to queue calls and to follow callbacks

    // Polls a value and plots it.
    template <class G> ValuePlot *plot_value(G getter, const Quantity &quantity, int period_ms = 100) {
        return plot_value(std::move(getter), quantity, {}, period_ms, [](qint64) {});
    }
    // The same with more in the legend's row, which on_value keeps up to date with the device's own numbers.
    template <class G, class F>
    ValuePlot *plot_value(G getter, const Quantity &quantity, PlotOptions options, int period_ms, F on_value);

    // A plot that runs while the tab does. Its options name the widgets to show in the legend's row.
    ValuePlot *add_plot(const QString &y_title, const std::vector<ValuePlot::Curve> &curves, PlotOptions options = {});
    ValuePlot *add_plot(const Quantity &quantity, PlotOptions options = {});
    void next_plot_row(); // the plots after this stand below those before

    void add_beside_plots(QWidget *widget) { plots_and_more_->addWidget(widget); }

    // A row below the plots. The first one is set off by a line.
    QHBoxLayout *add_control_row();

    // Settings in a row of their own; see SettingsGroup.
    SettingsGroup *add_settings(std::vector<SettingsGroup::Control> controls, std::function<Values()> read,
                                std::function<void(const Values &)> write, SettingsOptions options = {}) {
        return new SettingsGroup(tab, add_control_row(), std::move(controls), std::move(read), std::move(write),
                                 std::move(options));
    }

private:
    QVBoxLayout *rows_;
    QHBoxLayout *plots_and_more_;
    QVBoxLayout *plot_rows_;
    QHBoxLayout *plot_row_;
    bool has_controls_ = false;
};

template <class Dev, void (*build)(MeasuringPanel &, const Dev &)> class MeasuringTab final : public DeviceTab<Dev> {
public:
    MeasuringTab(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab<Dev>(ipcon, std::move(info)) {
        build(*new MeasuringPanel(*this), this->device);
    }
};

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
        [plot, quantity, on_value = std::move(on_value)](qint64 raw) {
            on_value(raw);
            plot->set_value(0, quantity.scale(raw));
        },
        period_ms);
    return plot;
}
