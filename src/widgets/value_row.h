#pragma once

#include <QFormLayout>
#include <QLabel>

// Adds a row for a value that is read from a device, and its unit. Returns the label that shows the value.
QLabel *add_value_row(QFormLayout *form, const QString &label, const QString &initial, const QString &unit = {});
