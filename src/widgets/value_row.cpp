#include "widgets/value_row.h"

#include <QHBoxLayout>

#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"

QLabel *add_value_row(QFormLayout *form, const QString &label, const QString &initial, const QString &unit) {
    auto *value = named(new FixedSizeLabel(initial), label);
    auto *row = new QHBoxLayout;
    row->addWidget(value);
    if (!unit.isEmpty())
        row->addWidget(new QLabel(unit));
    row->addStretch();
    form->addRow(label, row);
    return value;
}
