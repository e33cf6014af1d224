#pragma once

#include "plugin_system/parts/control_rows.h"
#include "widgets/fixed_size_label.h"

// Texts of a tab that shows the input voltage and sets the output voltage. They differ between the generations.
struct OutputTexts {
    QString input_label, unknown_input;
    QString (*input_text)(double volts);
    QString output_label;
};

template <class Dev>
void build_output(ControlRows &rows, const Dev &device, const OutputTexts &texts, const ValueControl &output) {
    auto *input = new FixedSizeLabel(texts.unknown_input);
    rows.add_control({texts.input_label, input});
    rows.center_controls();
    rows.tab.poll([device] { return device.get_input_voltage(); },
                  [input, text = texts.input_text](int millivolts) { input->setText(text(millivolts / 1000.0)); },
                  1000);

    rows.next_control_row();
    rows.add_settings(access(device, &Dev::get_output_voltage, &Dev::set_output_voltage),
                      {.on_failure = OnFailure::ignore})
        ->add(texts.output_label, output);
    rows.center_controls();
}
