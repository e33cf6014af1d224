#include "plugin_system/plugins/compass/calibration.h"

#include <cmath>

#include <QGridLayout>

#include "core/numbers.h"
#include "widgets/value_control.h"

namespace compass {

constexpr int PERIOD_MS = 20;
constexpr int16_t UNIT_GAIN = 10'000;

void AxisRange::add(int value) {
    current = value;
    minimum = std::min(value, minimum);
    maximum = std::max(value, maximum);
}

std::optional<QuorbletCompass::Calibration> get_calibration(const std::array<AxisRange, 3> &axes) {
    const auto length = [](const AxisRange &axis) { return double(axis.maximum) - axis.minimum; };
    QuorbletCompass::Calibration calibration;
    for (size_t i = 0; i < axes.size(); ++i) {
        if (length(axes[i]) == 0)
            return {};
        try {
            calibration.offset[i] = checked<int16_t>(round_half_even((double(axes[i].minimum) + axes[i].maximum) / 2));
            calibration.gain[i] = checked<int16_t>(round_half_even(UNIT_GAIN * length(axes[0]) / length(axes[i])));
        } catch (const std::out_of_range &) {
            return {};
        }
    }
    return calibration;
}

Calibration::Calibration(PluginBase &tab, const QuorbletCompass &device)
    : CalibrationDialog(tab, "Compass Calibration", QuorbletCompass::FUNCTION_SET_CALIBRATION), device_(device) {
    add_table();
    add_text("<b>Step 1:</b> Remove Old Calibration<br>"
             "To recalibrate the Quorblet you first have to remove the old calibration.")
        ->setWordWrap(true);
    remove_ = add_step("Remove Old Calibration", [this] { remove(); });
    add_text("<b>Step 2:</b> Calibration<br>"
             "Move Compass Quorblet into every possible position, until the min/max values don't change anymore. Make "
             "sure that there are no magnetic sources in the vicinity of the Quorblet during the calibration.")
        ->setWordWrap(true);
    save_ = add_step("Save Calibration", [this] { save(); });
    add_close_button();
    set_removed(false);

    polling_ = poll([device] { return device.get_magnetic_flux_density(); },
                    [this](const QuorbletCompass::MagneticFluxDensity &density) {
                        const int values[] = {density.x, density.y, density.z};
                        for (size_t i = 0; i < axes_.size(); ++i) {
                            AxisRange &axis = axes_[i];
                            axis.add(values[i]);
                            cells_[i][0]->setText(QString::number(axis.current));
                            cells_[i][1]->setText(QString::number(axis.minimum));
                            cells_[i][2]->setText(QString::number(axis.maximum));
                        }
                    },
                    PERIOD_MS);
    connect(this, &TabDialog::opened, this, [this] { axes_ = {}; });
}

void Calibration::add_table() {
    auto *table = new QWidget;
    auto *grid = new QGridLayout(table);
    grid->setContentsMargins(0, 0, 0, 0);
    const char *const columns[] = {"Current", "Min", "Max"};
    const char *const rows[] = {"Magnetic Flux Density X", "Magnetic Flux Density Y:", "Magnetic Flux Density Z:"};
    for (int i = 0; i < 3; ++i) {
        grid->addWidget(new QLabel(columns[i]), 0, i + 1, Qt::AlignRight);
        grid->addWidget(new QLabel(rows[i]), i + 1, 0);
        grid->setColumnStretch(i + 1, 1);
        for (int column = 0; column < 3; ++column) {
            auto *cell = new QLabel("TBD");
            grid->addWidget(cell, i + 1, column + 1, Qt::AlignRight);
            cells_[size_t(i)][size_t(column)] = cell;
        }
    }
    add(table);
}

// Resets the ranges and drops a pending value: those measured with the old calibration would widen them for good.
void Calibration::start_measuring() {
    if (!isVisible()) // polling starts when the dialog opens
        return;
    polling_->set_period(0);
    axes_ = {};
    polling_->set_period(PERIOD_MS);
}

void Calibration::remove() {
    write([device = device_] { device.set_calibration({0, 0, 0}, {UNIT_GAIN, UNIT_GAIN, UNIT_GAIN}); },
          [this] {
              set_removed(true);
              start_measuring();
          });
}

void Calibration::save() {
    const auto calibration = get_calibration(axes_);
    if (!calibration)
        return tell("There is no valid calibration yet, so nothing was saved. Move the Quorblet into every possible "
                    "position, away from magnetic sources.");
    write([device = device_, calibration] { device.set_calibration(calibration->offset, calibration->gain); },
          [this] {
              set_removed(false);
              close();
          });
}

void Calibration::set_removed(bool removed) {
    forbid(remove_, save_, removed);
    forbid(save_, remove_, !removed);
}

} // namespace compass
