#include "widgets/combo_name_filter.h"

#include <algorithm>

#include <QAccessible>
#include <QComboBox>
#include <QEvent>
#include <QLabel>

// The title of a group box counts as a label, too, but says nothing about the single control.
static bool has_label(QComboBox *combo) {
    return std::ranges::any_of(
        QAccessible::queryAccessibleInterface(combo)->relations(QAccessible::Label),
        [](const auto &relation) { return qobject_cast<QLabel *>(relation.first->object()) != nullptr; });
}

ComboNameFilter::ComboNameFilter(QObject *watched) : QObject(watched) {
    watched->installEventFilter(this);
}

bool ComboNameFilter::eventFilter(QObject *watched, QEvent *event) {
    if (event->type() != QEvent::Show) // it has its name and its label by then
        return false;
    auto *combo = qobject_cast<QComboBox *>(watched);
    if (combo && combo->accessibleDescription().isEmpty() && !combo->accessibleName().isEmpty() && !has_label(combo))
        combo->setAccessibleDescription(combo->accessibleName());
    return false;
}
