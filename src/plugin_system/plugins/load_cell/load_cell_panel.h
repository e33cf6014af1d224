#pragma once

#include "plugin_system/parts/calibration_dialog.h"
#include "plugin_system/parts/measuring_panel.h"
#include "widgets/readable_color.h"

inline QString format_weight(PlotValue grams) {
    return std::abs(grams) < 1000 ? grams.text() + " g" : fixed(grams / 1000, 3) + " kg";
}

// Calibrates the empty scale first, then a known weight. memory is the name of the memory that stores the result.
template <class Dev> TabDialog *make_load_cell_calibration(PluginBase &tab, const Dev &device, const QString &memory) {
    auto *dialog = new CalibrationDialog(tab, "Load Cell Calibration", Dev::FUNCTION_CALIBRATE);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->resize(447, 291);

    QLabel *step_1 = dialog->add_text("Step 1:");
    dialog->add_text("Empty the scale and click \"Calibrate Zero\".");
    QPushButton *zero = dialog->add_step("Calibrate Zero");
    QLabel *step_2 = dialog->add_text("Step 2:");
    dialog->add_text("Add a known weight to the scale, enter it as \"Current Weight\" and click \"Calibrate Weight\".")
        ->setWordWrap(true);
    QSpinBox *weight = number(100, 1'000'000'000, 100, " gram");
    weight->setSingleStep(100);
    dialog->add_input("Current Weight:", weight);
    QPushButton *known_weight = dialog->add_step("Calibrate Weight");
    const QString in_progress = "Calibration in progress...";
    QLabel *status = dialog->add_text(in_progress);
    dialog->add_close_button();

    const auto set_current_step = [=](const QLabel *current) {
        for (QLabel *step : {step_1, step_2})
            set_text_color(step, step == current ? "red" : "");
    };
    set_current_step(step_1);
    forbid(known_weight, zero, true);
    QObject::connect(zero, &QPushButton::clicked, dialog, [=] {
        dialog->write([device] { device.calibrate(0); },
                      [=] {
                          forbid(known_weight, zero, false);
                          set_current_step(step_2);
                          status->setText(in_progress);
                      });
    });
    QObject::connect(known_weight, &QPushButton::clicked, dialog, [=] {
        dialog->write([device, grams = weight->value()] { device.calibrate(grams); },
                      [=] {
                          set_current_step(nullptr);
                          status->setText("The new calibration is now saved in the " + memory + ".");
                      });
    });
    return dialog;
}

struct LoadCellModel {
    QString memory; // stores the calibration
    bool gain_can_be_set;
};

template <class Dev> void build_load_cell(MeasuringPanel &panel, const Dev &device, const LoadCellModel &model) {
    panel.plot_value([device] { return device.get_weight(); }, {"Weight", "Weight [g]", 1, 1, format_weight});

    using Configuration = typename Dev::Configuration;
    auto *configuration = panel.add_settings(access(device, &Dev::get_configuration, &Dev::set_configuration));
    panel.add_settings(access(device, &Dev::get_moving_average, &Dev::set_moving_average))
        ->add("Moving Average Length:", number(0, 40, 5));
    configuration->add("Rate:", &Configuration::rate, choice({"10 Hz", "80 Hz"}));
    if (model.gain_can_be_set) {
        configuration->add("Gain:", &Configuration::gain, choice({"128x", "64x", "32x"}));
        panel.next_control_row(); // one row would be wider than the window
    }
    panel.add_control(make_dialog_button("Calibration...", [&tab = panel.tab, device, memory = model.memory] {
        return make_load_cell_calibration(tab, device, memory);
    }));
    panel.add_control(button("Tare", panel.tab.queued([device] { device.tare(); })));
}
