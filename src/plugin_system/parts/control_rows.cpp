#include "plugin_system/parts/control_rows.h"

#include "widgets/utilities.h"

ControlRows::ControlRows(PluginBase &tab, QLayout *above)
    : tab(tab), has_line_(above), line_(make_line()), rows_(new QVBoxLayout) {
    (new QVBoxLayout(&tab))->addWidget(this);
    line_->hide();

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    if (above)
        layout->addLayout(above, 1);
    else
        layout->addStretch();
    layout->addWidget(line_);
    layout->addLayout(rows_);
    if (!above)
        layout->addStretch();
}

void ControlRows::add_control(const Control &control, const QString &unit) {
    if (!control_row_) {
        line_->setVisible(has_line_);
        next_control_row();
    }
    if (control_row_->count() > 0)
        control_row_->addStretch();

    if (!control.label.isEmpty()) {
        auto *label = new QLabel(control.label);
        label->setBuddy(control.widget);
        control_row_->addWidget(label);
        named(control.widget, control.label);
        if (auto *slider = qobject_cast<SliderSpin *>(control.widget))
            slider->set_label(control.label);
    }
    control_row_->addWidget(control.widget);
    if (!unit.isEmpty())
        control_row_->addWidget(new QLabel(unit));
}

void ControlRows::center_controls() {
    control_row_->insertStretch(0);
    control_row_->addStretch();
}

void ControlRows::pack_controls() {
    control_row_->setSpacing(10);
    bool before_last = true;
    for (int i = control_row_->count() - 1; i >= 0; --i) {
        if (control_row_->itemAt(i)->spacerItem() && !std::exchange(before_last, false))
            delete control_row_->takeAt(i);
    }
}

void ControlRows::next_control_row() {
    control_row_ = new QHBoxLayout;
    rows_->addLayout(control_row_);
}

void ControlRows::add_row(QWidget *widget) {
    rows_->addWidget(widget);
    control_row_ = nullptr;
}
