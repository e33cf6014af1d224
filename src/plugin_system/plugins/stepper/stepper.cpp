#include "bindings/quorb_stepper.h"

#include "plugin_system/messages.h"
#include "plugin_system/parts/main_board_actions.h"
#include "plugin_system/plugins/stepper/stepper_drive_panel.h"

namespace stepper {

namespace {

const QString RECTIFICATION_WARNING =
    "If you want to use high speeds (> 10000 steps/s) for a large stepper motor with a large inductivity we strongly "
    "suggest that you do not enable synchronous rectification. Otherwise the Quorb may not be able to cope with the "
    "load and overheat.";

// A check box that shows a warning before the user can check it.
class RectificationBox : public QCheckBox {
public:
    explicit RectificationBox(std::function<void()> on_refusal)
        : QCheckBox("Enable Synchronous Rectification"), on_refusal_(std::move(on_refusal)) {
        named(this);
    }

private:
    void nextCheckState() override { // called for clicks and keys
        if (isChecked())
            return setChecked(false);
        QMessageBox *question = ask(
            this, "Synchronous Rectification", RECTIFICATION_WARNING, [this] { setChecked(true); },
            QMessageBox::Ok | QMessageBox::Cancel, on_refusal_);
        question->setIcon(QMessageBox::Warning);
    }

    const std::function<void()> on_refusal_;
};

void add_rectification(StepperDrivePanel &panel, const QuorbStepper &device, QWidget *decay) {
    auto *box = new RectificationBox(
        [&panel, device] { panel.tab.queue([device] { device.set_sync_rect(false); }, Ignore{}, OnFailure::ignore); });
    panel.below_sliders->addWidget(box);
    panel.add_settings(access(device, &QuorbStepper::is_sync_rect, &QuorbStepper::set_sync_rect), WriteBack::changed)
        ->add({}, box)
        ->follow([decay](bool rectifies) { decay->setVisible(rectifies); });
}

void add_step_mode(StepperDrivePanel &panel, const QuorbStepper &device) {
    QComboBox *modes = choice_of_values({{"Full", QuorbStepper::STEP_MODE_FULL_STEP},
                                         {"Half", QuorbStepper::STEP_MODE_HALF_STEP},
                                         {"Quarter", QuorbStepper::STEP_MODE_QUARTER_STEP},
                                         {"Eigth", QuorbStepper::STEP_MODE_EIGHTH_STEP}});
    add_row(panel.below_commands, "Mode:", modes);
    const auto get_mode = [device]() -> uint8_t {
        const uint8_t mode = device.get_step_mode();
        for (const uint8_t finer : {QuorbStepper::STEP_MODE_HALF_STEP, QuorbStepper::STEP_MODE_QUARTER_STEP,
                                    QuorbStepper::STEP_MODE_EIGHTH_STEP}) {
            if (mode == finer)
                return mode;
        }
        return QuorbStepper::STEP_MODE_FULL_STEP;
    };
    auto *mode = panel
                     .add_settings<uint8_t>({get_mode, [device](uint8_t mode) { device.set_step_mode(mode); }},
                                            WriteBack::changed)
                     ->add({}, modes);
    // Other programs may change the mode.
    panel.tab.poll(
        get_mode,
        [mode](uint8_t present) {
            if (present != mode->values())
                mode->read_regularly();
        },
        1000);
}

void build(StepperDrivePanel &panel, const QuorbStepper &device) {
    PluginBase &tab = panel.tab;
    if (tab.firmware_version() >= Version{2, 3, 1})
        add_status_led(tab, device);
    add_reset(tab, device);

    panel.add_speed(device);
    SliderSpinColumn *decay = panel.add_slider("Decay");
    decay->hide();
    panel.add_settings(access(device, &QuorbStepper::get_decay, &QuorbStepper::set_decay), WriteBack::changed)
        ->add({}, decay);
    panel.add_drive(device, {.enabled = {[device] { return device.is_enabled(); },
                                         [device](bool enabled) {
                                             if (device.is_enabled() != enabled)
                                                 enabled ? device.enable() : device.disable();
                                         }},
                             .position_title = "Current Position:",
                             .current_title = "Motor Current:",
                             .has_velocity_label = true,
                             .lowest_current = 0,
                             .highest_current = 2500,
                             .under_voltage_type = "Stepper_UnderVoltage"});
    add_rectification(panel, device, decay);
    add_step_mode(panel, device);
}

const RegisterTab<PanelTab<StepperDrivePanel, QuorbStepper, build>> registered{"stepper"};

} // namespace

} // namespace stepper
