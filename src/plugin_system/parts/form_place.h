#pragma once

#include "plugin_system/parts/settings.h"
#include "widgets/controls.h"

// Puts settings below each other into a form.
inline Place place_in(QWidget *form) {
    return [form](const QString &label, QWidget *control, const QString & /*unit*/) {
        add_form_row(form_layout(form), label, control);
    };
}
