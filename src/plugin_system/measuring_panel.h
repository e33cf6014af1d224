#pragma once

#include <deque>

#include <QBoxLayout>

#include "core/numbers.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/settings_group.h"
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
class MeasuringPanel : public QWidget {
public:
    explicit MeasuringPanel(PluginBase &tab);

    PluginBase &tab; // to poll, to queue calls and to follow callbacks

    // Polls a value and plots it. on_value gets the device's own number, for what else shows it.
    template <class G, class F = Ignore>
    ValuePlot *plot_value(G getter, const Quantity &quantity, PlotOptions options = {}, int period_ms = 100,
                          F on_value = {});

    // A plot that runs while the tab does. Its options name the widgets to show in the legend's row.
    ValuePlot *add_plot(const QString &y_title, const std::vector<ValuePlot::Curve> &curves, PlotOptions options = {});
    ValuePlot *add_plot(const Quantity &quantity, PlotOptions options = {});
    void next_plot_row(); // the plots after this stand below those before

    void add_beside_plots(QWidget *widget) { plots_and_more_->addWidget(widget); }

    // Controls are spread over the width of their row. A line sets them off from the plots.
    void add_control(const Control &control);
    void center_controls(); // of the present row, instead
    void next_control_row();
    void hide_line() { line_->hide(); }

    // Controls that configure the device; see SettingsGroup.
    SettingsGroup *add_settings(const std::vector<Control> &controls, std::function<Values()> read,
                                std::function<void(const Values &)> write, SettingsOptions options = {});

    // Reads a value each time the tab starts.
    template <class G, class R> void read_at_start(G getter, R on_result) {
        connect(&tab, &PluginBase::started, this, [=, this] { tab.queue(getter, on_result); });
    }

private:
    QVBoxLayout *rows_;
    QHBoxLayout *plots_and_more_;
    QVBoxLayout *plot_rows_;
    QHBoxLayout *plot_row_;
    QFrame *line_;
    QHBoxLayout *control_row_ = nullptr;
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
        [plot, on_value = std::move(on_value)](qint64 raw) {
            on_value(raw);
            plot->set_value(0, raw);
        },
        period_ms);
    return plot;
}
