#include "bindings/quorblet_motorized_linear_poti.h"
#include "plugin_system/plugins/linear_poti/linear_poti_panel.h"
#include "widgets/fixed_size_label.h"

namespace motorized_linear_poti {

using Dev = QuorbletMotorizedLinearPoti;
using MotorPosition = Dev::MotorPosition;

static void build(MeasuringPanel &panel, const Dev &device) {
    linear_poti::plot_slide(panel, device, "Potentiometer Position")->setEnabled(false);

    const QString title = "Motor Target Position:";
    auto *label = new FixedSizeLabel(title);
    label->reserve({title + " 100"});
    auto *target = named(new QSlider(Qt::Horizontal), title);
    target->setRange(0, 100);
    label->setBuddy(target);
    auto *drive_mode = named(choice({"Fast", "Smooth"}), "Drive Mode");
    auto *hold = flag("Hold Position");
    auto *row = new QWidget;
    auto *columns = new QHBoxLayout(row);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->addWidget(label);
    columns->addWidget(target, 1);
    columns->addWidget(drive_mode);
    columns->addWidget(hold);
    panel.add_control(row);

    const Access<MotorPosition> motor_position = {[device] { return device.get_motor_position(); },
                                                  [device](const MotorPosition &motor) {
                                                      device.set_motor_position(motor.position, motor.drive_mode,
                                                                                motor.hold_position);
                                                  }};
    auto *motor = new SettingsGroup<MotorPosition>(panel.tab, motor_position, {});
    motor->add({}, &MotorPosition::drive_mode, drive_mode)->add({}, &MotorPosition::hold_position, hold);

    // While the slider is moved, each position that it passes is sent as a target.
    target->setEnabled(false);
    motor->follow([=](const MotorPosition &motor) {
        target->setEnabled(true);
        fill(target, motor.position);
        label->setText(title + " " + QString::number(motor.position));
    });
    QObject::connect(target, &QSlider::valueChanged, motor, [motor](int position) {
        motor->edit([position](MotorPosition &motor) { motor.position = checked<uint16_t>(position); });
    });
}

static const RegisterTab<MeasuringTab<Dev, build>> registered{"motorized_linear_poti"};

} // namespace motorized_linear_poti
