#include <QGridLayout>

#include "bindings/quorblet_energy_monitor.h"
#include "plugin_system/parts/control_rows.h"
#include "widgets/fixed_size_label.h"
#include "widgets/plot_widget.h"

namespace energy_monitor {

namespace {

constexpr int SAMPLES = 768; // per waveform
constexpr double ENERGY_MONITOR_MS_PER_TICK = 0.07185;

const QString NOT_CONNECTED = "Not Connected";

PlotWidget *make_waveform_plot(const QString &y_title, const QString &curve, int minimum_height, bool has_x_scale) {
    auto *plot = new PlotWidget(y_title, {{curve, Qt::red}},
                                {.clear_button = nullptr,
                                 .x_scale_visible = has_x_scale,
                                 .key = PlotOptions::no_key,
                                 .x_scale_title_text = "Time [ms]",
                                 .x_diff = SAMPLES * ENERGY_MONITOR_MS_PER_TICK});
    plot->set_x_scale(10, 5);
    plot->setMinimumHeight(minimum_height);
    return plot;
}

} // namespace

class EnergyMonitor final : public DeviceTab<QuorbletEnergyMonitor> {
public:
    EnergyMonitor(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
        : DeviceTab(ipcon, std::move(info)),
          voltage_plot_(make_waveform_plot("Voltage [V]", "Waveform V", 194, false)),
          current_plot_(make_waveform_plot("Current [A]", "Waveform A", 250, true)) {
        auto *layout = new QVBoxLayout(this);
        layout->addLayout(grid_);
        layout->addWidget(voltage_plot_, 86);
        layout->addWidget(current_plot_, 100);
        voltage_plot_->add_y_scale_sibling(current_plot_);
        current_plot_->add_y_scale_sibling(voltage_plot_);

        add_values();
        add_controls();
        poll([device = device] { return device.get_energy_data(); }, [this](const auto &data) { show_values(data); },
             200);
        poll([device = device] { return device.get_transformer_status(); },
             [this](const auto &status) { show_transformers(status); }, 200);
    }

private:
    void start() override {
        waveform_chain_ = std::make_unique<QObject>();
        read_waveform();
    }
    void stop() override { waveform_chain_.reset(); }

    // Waits 0.5 s after each answer, unlike poll(): a waveform takes 52 requests, so on a slow link, a fixed period
    // would leave no pause for other calls.
    void read_waveform() {
        const auto continue_later = [this] {
            QTimer::singleShot(500, waveform_chain_.get(), [this] { read_waveform(); });
        };
        read_frame(
            waveform_chain_.get(), [device = device] { return device.get_waveform(); },
            [this, continue_later](const std::vector<int16_t> &waveform) {
                show_waveform(waveform);
                continue_later();
            },
            continue_later);
    }

    // Fills the grid column by column.
    void add_to_grid(const QString &title, QWidget *widget, const QString &unit = {}) {
        constexpr int ROWS = 4, COLUMNS = 4; // title, widget, unit, space
        const int row = cells_ % ROWS, column = cells_ / ROWS * COLUMNS;
        ++cells_;
        if (title.isEmpty()) {
            grid_->addWidget(widget, row, column, 1, 2);
        } else {
            auto *label = new QLabel(title);
            label->setBuddy(widget);
            grid_->addWidget(label, row, column);
            grid_->addWidget(named(widget, title), row, column + 1);
        }
        grid_->addWidget(new QLabel(unit), row, column + 2);
        grid_->setColumnStretch(column + 3, 1);
    }

    void add_values() {
        const auto add = [this](const QString &title, const QString &unit) {
            auto *value = new FixedSizeLabel("TBD");
            value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
            add_to_grid(title, value, unit);
            return value;
        };
        voltage_ = add("Voltage:", "V");
        current_ = add("Current:", "A");
        energy_ = add("Energy:", "Wh");
        real_power_ = add("Real Power:", "W");
        apparent_power_ = add("Apparent Power:", "VA");
        reactive_power_ = add("Reactive Power:", "var");
        power_factor_ = add("Power Factor:", {});
        frequency_ = add("Frequency:", "Hz");
    }

    void add_controls() {
        add_to_grid({}, button("Reset Energy", queued([device = device] { device.reset_energy(); })));

        using Calibration = QuorbletEnergyMonitor::TransformerCalibration;
        auto *transformers = new SettingsGroup<Calibration>(
            *this,
            {[device = device] { return device.get_transformer_calibration(); },
             [device = device](const Calibration &calibration) {
                 device.set_transformer_calibration(calibration.voltage_ratio, calibration.current_ratio, 0);
             }},
            [this](const QString &label, QWidget *control, const QString &) { add_to_grid(label, control); },
            {.when = WriteWhen::saved});
        const DecimalSpinBox::Range ratio{0, 99.99, 2, 0.01};
        transformers->add("Transformer Voltage Ratio:", &Calibration::voltage_ratio, new DecimalSpinBox(ratio, 100))
            ->add("Transformer Current Ratio:", &Calibration::current_ratio, new DecimalSpinBox(ratio, 100));
        add_to_grid({}, transformers->save_button("Save Transformer Settings"));
    }

    void show_values(const QuorbletEnergyMonitor::EnergyData &data) {
        const auto show = [](FixedSizeLabel *label, int hundredths) {
            if (label->text() == NOT_CONNECTED)
                label->reset_maximum_size_hint();
            label->setText(fixed(hundredths / 100.0, 2));
        };
        if (transformers_.voltage_transformer_connected)
            show(voltage_, data.voltage);
        if (transformers_.current_transformer_connected)
            show(current_, data.current);
        show(energy_, data.energy);
        show(real_power_, data.real_power);
        show(apparent_power_, data.apparent_power);
        show(reactive_power_, data.reactive_power);
        show(power_factor_, data.power_factor / 10);
        show(frequency_, data.frequency);
    }

    void show_transformers(const QuorbletEnergyMonitor::TransformerStatus &status) {
        transformers_ = status;
        if (!status.voltage_transformer_connected)
            voltage_->setText(NOT_CONNECTED);
        if (!status.current_transformer_connected)
            current_->setText(NOT_CONNECTED);
    }

    // Voltages and currents alternate. The waveform is empty until the module has measured one.
    void show_waveform(const std::vector<int16_t> &waveform) {
        std::vector<double> times, voltages, currents;
        for (size_t i = 0; i + 1 < waveform.size(); i += 2) {
            times.push_back(double(times.size()) * ENERGY_MONITOR_MS_PER_TICK);
            voltages.push_back(waveform[i] / 10.0);
            currents.push_back(waveform[i + 1] / 100.0);
        }
        if (times.empty())
            return;
        voltage_plot_->set_data(0, times, voltages);
        current_plot_->set_data(0, times, currents);
    }

    QGridLayout *const grid_ = new QGridLayout;
    int cells_ = 0;
    PlotWidget *const voltage_plot_, *const current_plot_;
    FixedSizeLabel *voltage_, *current_, *energy_, *real_power_, *apparent_power_, *reactive_power_, *power_factor_,
        *frequency_;
    QuorbletEnergyMonitor::TransformerStatus transformers_{true, true};
    std::unique_ptr<QObject> waveform_chain_; // context of the waveform reads; destroying it ends them
};

static const RegisterTab<EnergyMonitor> registered{"energy_monitor"};

} // namespace energy_monitor
