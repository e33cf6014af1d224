#include "plugin_system/plugins/servo/servo_panel.h"

namespace servo {

void ServoPanel::add_outputs(const ServoDriver &driver) {
    driver_ = driver;
    grid->add_outputs(driver.outputs, driver.last_column);

    selector_ = new QComboBox;
    for (int output = 0; output < driver.outputs; ++output)
        selector_->addItem(QString("Servo %1").arg(output), output);
    selector_->addItem("All Servos", driver.all_outputs);
    named(selector_, "Servo");
    connect(selector_, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [this] { *selected_ = selector_->currentData().toInt(); });
    enable_ = flag("Enable      ");
    auto *output = new QHBoxLayout;
    output->addWidget(selector_);
    output->addWidget(enable_);
    output->addStretch();
    above_sliders->addLayout(output);

    auto *form = new QFormLayout;
    const auto add_limits = [form](const QString &title, const Limits &limits, int step) {
        auto *row = new QHBoxLayout;
        row->addWidget(limits.minimum, 1);
        row->addWidget(new QLabel("/"));
        row->addWidget(limits.maximum, 1);
        auto *label = new QLabel(title);
        label->setBuddy(limits.minimum);
        form->addRow(label, row);

        const QString name = title.section(" (", 0, 0);
        const auto set_up = [&](QSpinBox *limit, const QString &which) {
            limit->setSingleStep(step);
            named(limit, QString(name).replace("min/max", which));
        };
        set_up(limits.minimum, "min");
        set_up(limits.maximum, "max");
        return limits;
    };
    pulse_width_ = add_limits("Pulse Width min/max (µs):",
                              {number(0, driver.longest_pulse, 1000), number(0, driver.longest_pulse, 2000)}, 100);
    degrees_ = add_limits("Degree min/max (°/100):", {number(-32767, 32767, -9000), number(-32767, 32767, 9000)}, 1000);
    above_sliders->addLayout(form);
}

void ServoPanel::limit_position() {
    if (tab.takes_edits() && degrees_.minimum->value() < degrees_.maximum->value())
        position_->set_range(degrees_.minimum->value(), degrees_.maximum->value());
}

void ServoPanel::show_degrees(int minimum, int maximum) {
    for (int output = 0; output < grid->count(); ++output) {
        if (is_all_selected() || output == *selected_)
            grid->knob(output)->set_degrees(minimum, maximum);
    }
    position_settings_->set_limits([=, this] { position_->set_range(minimum, maximum); });
    position_settings_->show_again(); // the old limits may have clamped it
}

} // namespace servo
