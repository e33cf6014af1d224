#pragma once

#include <QFormLayout>
#include <QLabel>

// Adds a row with a value that a device tells, and its unit. Returns the value's label.
QLabel *add_value_row(QFormLayout *form, const QString &label, const QString &initial, const QString &unit = {});
