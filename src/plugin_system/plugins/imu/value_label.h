#pragma once

#include <QLabel>

#include "widgets/controls.h"

namespace imu {

// For a number that changes many times a second: the label has room for the widest one from the start, since a label
// that may change its size lays out the whole window again with each text.
inline QLabel *make_value_label(const QString &name, const QString &widest) {
    auto *label = named(new QLabel(widest), name);
    label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    label->setFixedSize(label->sizeHint());
    label->setText("0");
    return label;
}

} // namespace imu
