#include "plugin_system/plugins/servo/servo_status_grid.h"

#include "widgets/controls.h"

namespace servo {

PositionKnob::PositionKnob() {
    set_knob_radius(15);
    set_scale_visible(false);
    set_degrees(-9000, 9000);
    set_value(0);
}

void PositionKnob::set_degrees(int minimum, int maximum) {
    set_total_angle((maximum - minimum) / 100);
    set_range(minimum / 100.0, maximum / 100.0);
}

ServoStatusGrid::ServoStatusGrid() : layout_(new QGridLayout(this)) {
    layout_->setContentsMargins(0, 0, 0, 0);
}

void ServoStatusGrid::add_outputs(int count, const QString &last_column) {
    int column = 1;
    for (const QString &title : {QString("Ena"), QString("Pos"), QString("Vel"), last_column}) {
        layout_->setColumnStretch(column, 1);
        layout_->addWidget(new QLabel(title), 0, column++, Qt::AlignCenter);
    }

    for (int output = 0; output < count; ++output) {
        const auto add = [&](auto *widget, int column, const QString &title) {
            named(widget, QString("%1 %2").arg(title).arg(output));
            layout_->addWidget(widget, output + 1, column, Qt::AlignCenter);
            return widget;
        };
        const auto add_bar = [&](int column, const QString &title) {
            auto *bar = new ColorBar(Qt::Vertical);
            bar->setFixedSize(15, 30);
            return add(bar, column, title);
        };
        layout_->addWidget(new QLabel(QString::number(output)), output + 1, 0);
        auto *enabled = new FixedSizeLabel("Off");
        enabled->setAlignment(Qt::AlignCenter);
        rows_.push_back(
            {add(enabled, 1, "Ena"), add(new PositionKnob, 2, "Pos"), add_bar(3, "Vel"), add_bar(4, last_column)});
    }
}

void ServoStatusGrid::show_enabled(int output, bool enabled) {
    const Row &row = rows_[size_t(output)];
    const QString text = enabled ? "On" : "Off";
    if (row.enabled->text() == text)
        return;
    row.enabled->setText(text);
    for (ColorBar *bar : {row.velocity, row.level})
        enabled ? bar->color() : bar->grey();
}

void ServoStatusGrid::show_values(int output, int position, int velocity, int level) {
    const Row &row = rows_[size_t(output)];
    row.position->set_value(position / 100.0);
    row.velocity->set_height(velocity);
    row.level->set_height(level);
}

} // namespace servo
