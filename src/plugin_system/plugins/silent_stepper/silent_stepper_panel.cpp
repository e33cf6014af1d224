#include "plugin_system/plugins/silent_stepper/silent_stepper_panel.h"

#include <QGridLayout>

#include "widgets/readable_color.h"

DriverStatusPage::DriverStatusPage() {
    const auto add = [this](const QString &title) { return add_row(this, title, new FixedSizeLabel("TBD")); };
    open_load_ = add("Open Load");
    short_to_ground_ = add("Short To Ground");
    over_temperature_ = add("Over Temperature");
    motor_stalled_ = add("Motor Stalled");
    actual_motor_current_ = add("Actual Motor Current");
    full_step_active_ = add("Full Step Active");
    stallguard_result_ = add("Stallguard Result");
    stealth_voltage_amplitude_ = add("Stealth Voltage Amplitude  ");
}

void DriverStatusPage::show_phases(QLabel *label, int phases) {
    label->setText(QStringList{"No", "Phase A", "Phase B", "Phase A and B"}.value(phases, "Unknown"));
}

void DriverStatusPage::show_over_temperature(int level) {
    const QStringList texts{"No", "<font color=" + readable_name("yellow") + ">Warning</font>",
                            "<font color=" + readable_name("red") + ">Limit</font>"};
    over_temperature_->setText(texts.value(level, over_temperature_->text()));
}

Place add_settings_page(QTabWidget *pages, const QString &title) {
    auto *page = new QWidget;
    auto *rows = new QVBoxLayout(page);
    auto *grid = new QGridLayout;
    grid->setColumnStretch(2, 1);
    grid->setVerticalSpacing(2);
    rows->addLayout(grid);
    rows->addStretch();
    pages->addTab(page, title);
    return [grid](const QString &text, QWidget *control, const QString &unit) {
        const int row = grid->rowCount();
        if (text.isEmpty()) // the control has a text of its own
            return grid->addWidget(control, row, 0, 1, 3);
        auto *label = new QLabel(text);
        label->setBuddy(named(control, text));
        grid->addWidget(label, row, 0);
        if (unit.isEmpty())
            return grid->addWidget(control, row, 1, 1, 2, Qt::AlignLeft);
        grid->addWidget(control, row, 1);
        auto *unit_label = new QLabel(unit);
        unit_label->setWordWrap(true);
        grid->addWidget(unit_label, row, 2);
    };
}

void add_step_resolution(QFormLayout *form, QComboBox *resolution, QCheckBox *interpolation) {
    add_row(form, "Step Resolution", resolution);
    form->addRow({}, interpolation);
}
