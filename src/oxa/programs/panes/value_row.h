#pragma once

#include "oxa/programs/page_form.h"

namespace oxa {

// Adds a row with a value that the user can select and copy.
Widgets add_value(PageForm &form, const QString &title, const QString &title_name, const QString &name);

// Hides the row if text is nullopt. Does nothing if row is empty, i.e. doesn't exist for this program.
void set_value(const Widgets &row, const std::optional<QString> &text);

} // namespace oxa
