#pragma once

#include <QAbstractSpinBox>

// A number belongs to the user from the first key until Enter, or until the field is left: what a device tells doesn't
// replace it, and nobody reads it. Qt marks a text that was typed; follow_typing takes the mark off in the end.
void follow_typing(QAbstractSpinBox *spin);
bool is_typed(const QAbstractSpinBox *spin);
