#pragma once

#include "plugin_system/parts/settings.h"
#include "widgets/controls.h"

// Adds each setting as a row of the form.
inline Place place_in(QWidget *form) {
    return [form](const QString &label, QWidget *control, const QString & /*unit*/) {
        add_form_row(form_layout(form), label, control);
    };
}
