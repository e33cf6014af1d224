#pragma once

#include <cstdint>

#include <QComboBox>
#include <QLineEdit>

#include "core/numbers.h"

namespace master {

inline QLineEdit *make_text_edit(int max_length) {
    auto *edit = new QLineEdit;
    edit->setMaxLength(max_length);
    return edit;
}

inline QComboBox *make_selector(const QStringList &items) {
    auto *selector = new QComboBox;
    for (const QString &item : items)
        selector->addItem(item, selector->count());
    return selector;
}

// Throws std::out_of_range if nothing is selected, because the extension has told a value that nobody knows.
inline std::uint8_t selected_value(const QComboBox *selector) {
    return checked<std::uint8_t>(selector->currentIndex() < 0 ? -1 : selector->currentData().toInt());
}

} // namespace master
