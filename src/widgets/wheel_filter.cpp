#include "widgets/wheel_filter.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QEvent>
#include <QSlider>

namespace {

// The control that the widget is, or is a part of.
QWidget *find_control(QObject *watched) {
    const auto is_control = [](QObject *object) {
        return qobject_cast<QComboBox *>(object) || qobject_cast<QAbstractSpinBox *>(object) ||
               qobject_cast<QSlider *>(object);
    };
    if (!is_control(watched))
        watched = watched->parent();
    return watched && is_control(watched) ? static_cast<QWidget *>(watched) : nullptr;
}

} // namespace

WheelFilter::WheelFilter(QObject *watched) : QObject(watched) {
    watched->installEventFilter(this);
}

bool WheelFilter::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() == QEvent::Polish) { // once for each widget, before it is shown
        QWidget *control = find_control(watched);
        if (control && control->focusPolicy() == Qt::WheelFocus)
            control->setFocusPolicy(Qt::StrongFocus); // or the wheel gives it the focus first
        // On Linux Qt calls a combo box after its choice, so screen readers tell its name only from here.
        auto *combo = qobject_cast<QComboBox *>(watched);
        if (combo && combo->accessibleDescription().isEmpty())
            combo->setAccessibleDescription(combo->accessibleName());
    } else if (event->type() == QEvent::Wheel) {
        const QWidget *control = find_control(watched);
        if (control && !control->hasFocus()) {
            event->ignore(); // so that it goes on to what scrolls
            return true;
        }
    }
    return false;
}
