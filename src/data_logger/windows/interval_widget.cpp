#include "data_logger/windows/interval_widget.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include <QComboBox>
#include <QEvent>
#include <QHBoxLayout>
#include <QLineEdit>
#include <QSpinBox>

#include "widgets/controls.h"

IntervalWidget::IntervalWidget(double seconds, QWidget *parent)
    : QWidget(parent), spin_interval_(named(new QSpinBox, "Interval")), combo_unit_(named(new QComboBox, "Unit")) {
    spin_interval_->setRange(0, std::numeric_limits<int>::max());
    spin_interval_->setSpecialValueText("Off");
    spin_interval_->findChild<QLineEdit *>()->installEventFilter(this);
    combo_unit_->addItem("Seconds", SECONDS);
    combo_unit_->addItem("Milliseconds", MILLISECONDS);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(spin_interval_);
    layout->addWidget(combo_unit_);
    layout->addStretch();
    setFocusProxy(spin_interval_);
    set_interval(seconds);
}

// Selects "Off" when it is clicked, so that typing replaces it. Digits inside "Off" would be rejected.
bool IntervalWidget::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() == QEvent::MouseButtonRelease && spin_interval_->text() == spin_interval_->specialValueText())
        spin_interval_->selectAll();
    return QWidget::eventFilter(watched, event);
}

void IntervalWidget::set_interval(double seconds) {
    const double limit = spin_interval_->maximum();
    double milliseconds = std::round(seconds * 1000);
    if (seconds > 0)
        milliseconds = std::max(milliseconds, 1.0); // 0 would disable sampling
    const bool whole = std::fmod(milliseconds, 1000) == 0 || milliseconds > limit;
    fill(combo_unit_, whole ? SECONDS : MILLISECONDS);
    spin_interval_->setValue(int(std::min(whole ? milliseconds / 1000 : milliseconds, limit)));
}

nlohmann::json IntervalWidget::interval() const {
    if (combo_unit_->currentData() == SECONDS)
        return spin_interval_->value();
    return spin_interval_->value() / 1000.0;
}
