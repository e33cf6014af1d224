#pragma once

#include <array>

#include <QGridLayout>

#include "plugin_system/parts/control_rows.h"

namespace multi_touch {

using Inputs = std::array<bool, 13>; // electrodes 0 to 11 and proximity

// A lamp for each input, lit while the input is touched, above the check box that enables the input.
class InputGrid : public QWidget {
public:
    InputGrid();

    void show_touched(const Inputs &touched);
    QCheckBox *box(size_t input) const { return boxes_[input]; }

private:
    std::array<QLabel *, std::tuple_size_v<Inputs>> lamps_;
    std::array<QCheckBox *, std::tuple_size_v<Inputs>> boxes_;
};

// Returns the grid, so that the caller can show which inputs are touched.
template <class Dev>
InputGrid *build_multi_touch(ControlRows &panel, const Dev &device, const Access<Inputs> &enabled_inputs) {
    auto *grid = new InputGrid;
    panel.add_row(grid);
    auto *enabled = new SettingsGroup<Inputs>(panel.tab, enabled_inputs, {}, {.write_back = WriteBack::each_change});
    for (size_t input = 0; input < std::tuple_size_v<Inputs>; ++input)
        enabled->add({}, [input](Inputs &inputs) -> bool & { return inputs[input]; }, grid->box(input));

    auto *sensitivity = panel.add_settings<uint8_t>({[device] { return device.get_electrode_sensitivity(); },
                                                     [device](uint8_t value) {
                                                         device.set_electrode_sensitivity(value);
                                                         device.recalibrate();
                                                     }},
                                                    {.when = WriteWhen::saved});
    sensitivity->add("Electrode Sensitivity:", number(5, 201, 181));
    auto *recalibrate = button("Recalibrate", [sensitivity] { sensitivity->write(); });
    panel.add_control(recalibrate);
    panel.center_controls();
    // Disabled until the sensitivity has been read, since it would write the program's default value.
    forbid(recalibrate, sensitivity, true);
    sensitivity->follow([=](int) { forbid(recalibrate, sensitivity, false); });
    return grid;
}

} // namespace multi_touch
