#pragma once

#include <cstdint>

#include <QLineEdit>

#include "core/numbers.h"
#include "widgets/value_control.h"

namespace master {

inline QLineEdit *make_text_edit(int max_length) {
    auto *edit = new QLineEdit;
    edit->setMaxLength(max_length);
    return edit;
}

// Throws std::out_of_range if nothing is selected, because the extension has reported an unknown value.
inline std::uint8_t selected_value(QComboBox *selector) {
    return checked<std::uint8_t>(get_value(selector).value_or(-1));
}

} // namespace master
