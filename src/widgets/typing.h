#pragma once

#include <functional>

#include <QAbstractSpinBox>

// A number belongs to the user from the first key until Enter, or until the field is left: what a device tells doesn't
// replace it, and nobody reads it. Qt marks a text that was typed; follow_typing takes the mark off in the end.
void follow_typing(QAbstractSpinBox *spin);
bool is_typed(const QAbstractSpinBox *spin);
// Returns what shows the typed text again. Other limits replace a first digit that lies below them.
std::function<void()> keep_typed(QAbstractSpinBox *spin);
