#pragma once

#include "oxa/programs/page_form.h"

namespace oxa {

// Something about a program that the user reads in a pane, and may copy from there.
Widgets add_value(PageForm &form, const QString &title, const QString &title_name, const QString &name);

// A row without a text is hidden. Some programs lack the whole row.
void set_value(const Widgets &row, const std::optional<QString> &text);

} // namespace oxa
