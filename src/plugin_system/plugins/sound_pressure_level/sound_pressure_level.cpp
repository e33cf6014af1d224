#include <cmath>

#include "bindings/quorblet_sound_pressure_level.h"
#include "plugin_system/parts/callback_switch.h"
#include "plugin_system/parts/centered_row.h"
#include "widgets/fixed_size_label.h"
#include "widgets/level_bar.h"
#include "widgets/plot_widget.h"

namespace sound_pressure_level {

constexpr int HIGHEST_FREQUENCY = 20'480; // Hz
constexpr int DRAW_AFTER_MS = 40;         // up to 80 spectra arrive per second, too fast to see

class Spectrum : public PlotWidget {
public:
    Spectrum()
        : PlotWidget("Value [dB]", {{"Spectrum", Qt::red}},
                     {.clear_button = nullptr,
                      .key = PlotOptions::no_key,
                      .x_scale_title_text = "Frequency [Hz]",
                      .x_diff = HIGHEST_FREQUENCY,
                      .x_scale_skip_last_tick = false,
                      .y_resolution = 0.1,
                      .y_scale_shrinkable = false}) {
        set_x_scale(4096, 1);
        drawing_.setSingleShot(true);
        connect(&drawing_, &QTimer::timeout, this, &Spectrum::draw);
    }

    // With slow_decay, levels fall slowly, so that peaks stay visible for a while.
    void show_spectrum(const std::vector<uint16_t> &magnitudes, bool slow_decay) {
        const size_t size = magnitudes.size();
        // The more values a spectrum has, the fewer arrive per second, so this is always 40 dB per second.
        const double decay = double(size) / 128;
        levels_.resize(size);
        for (size_t i = 0; i < size; ++i) {
            const double level = 20 * std::log10(std::max(1.0, magnitudes[i] / std::sqrt(2)));
            levels_[i] = slow_decay ? std::max(level, levels_[i] - decay) : level;
        }
        if (!drawing_.isActive())
            drawing_.start(DRAW_AFTER_MS);
    }

    void forget_peaks() {
        drawing_.stop();
        levels_.clear();
    }

private:
    void draw() {
        std::vector<double> frequencies(levels_.size());
        for (size_t i = 0; i < frequencies.size(); ++i)
            frequencies[i] = double(i * (HIGHEST_FREQUENCY / frequencies.size()));
        set_data(0, frequencies, levels_);
    }

    std::vector<double> levels_; // in dB
    QTimer drawing_;
};

static void build(ControlRows &panel, const QuorbletSoundPressureLevel &device) {
    PluginBase &tab = panel.tab;
    auto *decibel = new FixedSizeLabel("TBD");
    decibel->setMinimumWidth(50);
    auto *bar = new LevelBar(300, 1000);
    auto *level = new CenteredRow(panel);
    level->add("Decibel:", named(decibel, "Decibel:"));
    level->add(bar);
    tab.poll([device] { return device.get_decibel(); },
             [decibel, bar](int level) {
                 decibel->setText(fixed(level / 10.0, 1));
                 bar->set_value(level);
             },
             50);

    auto *spectrum = new Spectrum;
    using Configuration = QuorbletSoundPressureLevel::Configuration;
    auto *weighting = choice({"dB(A)", "dB(B)", "dB(C)", "dB(D)", "dB(Z)", "ITU-R 468"});
    auto *fft_size = choice({"128 (80 SPS)", "256 (40 SPS)", "512 (20 SPS)", "1024 (10 SPS)"});
    for (const QComboBox *combo : {weighting, fft_size})
        QObject::connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), spectrum, &Spectrum::forget_peaks);
    panel
        .add_settings(access(device, &QuorbletSoundPressureLevel::get_configuration,
                             &QuorbletSoundPressureLevel::set_configuration))
        ->add("Weighting:", &Configuration::weighting, weighting)
        ->add("FFT Size:", &Configuration::fft_size, fft_size);
    auto *slow_decay = flag("Slow Spectrum Decay");
    slow_decay->setChecked(true);
    panel.add_control(slow_decay);
    static_cast<QBoxLayout *>(tab.layout())->addWidget(spectrum, 1);

    QObject::connect(&tab, &PluginBase::started, spectrum, [&tab, device, spectrum, slow_decay] {
        tab.on_callback(device.CALLBACK_SPECTRUM, [=](const std::optional<std::vector<uint16_t>> &magnitudes) {
            if (magnitudes && !magnitudes->empty())
                spectrum->show_spectrum(*magnitudes, slow_decay->isChecked());
        });
    });
    run_at_start(tab, [device] { device.set_spectrum_callback_configuration(1); }); // report each spectrum once
    QObject::connect(&tab, &PluginBase::stopped, spectrum, [&tab, device] {
        device.register_callback(device.CALLBACK_SPECTRUM, {});
        tab.queue([device] { device.set_spectrum_callback_configuration(0); });
    });
}

static const RegisterTab<ControlTab<QuorbletSoundPressureLevel, build>> registered{"sound_pressure_level"};

} // namespace sound_pressure_level
