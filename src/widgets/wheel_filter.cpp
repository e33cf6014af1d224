#include "widgets/wheel_filter.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QEvent>
#include <QSlider>

namespace {

// Also finds the control that the widget is a part of, such as a spin box for its line edit. Null if there is none.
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
            control->setFocusPolicy(Qt::StrongFocus); // otherwise the wheel would give it the focus
    } else if (event->type() == QEvent::Wheel) {
        const QWidget *control = find_control(watched);
        if (control && !control->hasFocus()) {
            event->ignore(); // so that the parent can scroll
            return true;
        }
    }
    return false;
}
