#pragma once

#include <functional>

#include <QAbstractSpinBox>

// From the first key until editing ends, a number belongs to the user: values from the device don't replace it, and
// nothing reads it. QLineEdit::isModified() marks such a text; follow_typing() resets it when editing ends.
void follow_typing(QAbstractSpinBox *spin);
bool is_typed(const QAbstractSpinBox *spin);
// Returns a function that restores the typed text after the limits have changed: Qt replaces digits that are out of
// range, although more may follow.
std::function<void()> keep_typed(QAbstractSpinBox *spin);
