#include "oxa/programs/panes/value_row.h"

namespace oxa {

Widgets add_value(PageForm &form, const QString &title, const QString &title_name, const QString &name) {
    auto *value = new QLabel;
    value->setTextFormat(Qt::PlainText);
    value->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    value->setWordWrap(true);
    const Widgets row = form.add(title, title_name, value, name);
    for (QWidget *label : row)
        static_cast<QLabel *>(label)->setAlignment(Qt::AlignTop | Qt::AlignLeft);
    return row;
}

void set_value(const Widgets &row, const std::optional<QString> &text) {
    if (row.empty())
        return;
    auto *value = static_cast<QLabel *>(row.back());
    if (text && *text != value->text()) // setText() clears the user's selection
        value->setText(*text);
    show_all(row, text.has_value());
}

} // namespace oxa
