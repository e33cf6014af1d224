#include "widgets/field_check.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>

#include "widgets/readable_color.h"

FieldCheck::FieldCheck(QLabel *label, std::function<bool()> is_complete)
    : QObject(label), label_(label), is_complete_(std::move(is_complete)) {
    update();
}

void FieldCheck::watch(QLineEdit *edit) {
    connect(edit, &QLineEdit::textChanged, this, &FieldCheck::update);
}

void FieldCheck::watch(QComboBox *combo) {
    connect(combo, qOverload<int>(&QComboBox::currentIndexChanged), this, &FieldCheck::update);
    connect(combo, &QComboBox::editTextChanged, this, &FieldCheck::update);
}

void FieldCheck::update() {
    const bool complete = is_complete_();
    set_text_color(label_, complete ? "" : "red");
    if (complete != std::exchange(complete_, complete))
        emit flipped();
}
