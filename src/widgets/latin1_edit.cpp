#include "widgets/latin1_edit.h"

#include <QRegularExpressionValidator>

QLineEdit *latin1_edit(int max_length) {
    auto *edit = new QLineEdit;
    edit->setMaxLength(max_length);
    edit->setValidator(new QRegularExpressionValidator(QRegularExpression("[\\x{00}-\\x{FF}]*"), edit));
    return edit;
}
