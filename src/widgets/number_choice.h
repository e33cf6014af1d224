#pragma once

#include "widgets/value_control.h"

// Makes a combo box with the items "0", "1" and so on up to count - 1.
inline QComboBox *choice_below(int count) {
    QStringList numbers;
    for (int i = 0; i < count; ++i)
        numbers += QString::number(i);
    return choice(numbers);
}
