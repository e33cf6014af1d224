#pragma once

#include <QLabel>

#include "widgets/controls.h"

namespace imu {

// For a number that changes many times per second. The label has a fixed size with room for the widest text, since a
// label that can change its size triggers a new layout of the whole window with each text.
inline QLabel *make_value_label(const QString &name, const QString &widest) {
    auto *label = named(new QLabel(widest), name);
    label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    label->setFixedSize(label->sizeHint());
    label->setText("0");
    return label;
}

} // namespace imu
