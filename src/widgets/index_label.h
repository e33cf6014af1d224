#pragma once

#include <QString>

#include "widgets/fixed_size_label.h"

// Shows a UV index on a background in the colour of its category, from green (low) to magenta (extreme).
class IndexLabel : public FixedSizeLabel {
    Q_OBJECT

public:
    explicit IndexLabel(const QString &name, QWidget *parent = nullptr); // name: e.g. "UV Index"; shows "?" at first

    void set_index(double index);

private:
    QString name_;
};
