#include "widgets/typing.h"

#include <QLineEdit>

void follow_typing(QAbstractSpinBox *spin) {
    auto *text = spin->findChild<QLineEdit *>();
    // Sets the flag again if the field has reset it by correcting the text while typing, e.g. its decimal separator.
    QObject::connect(text, &QLineEdit::textEdited, text, [text] { text->setModified(true); });
    QObject::connect(spin, &QAbstractSpinBox::editingFinished, text, [text] { text->setModified(false); });
}

bool is_typed(const QAbstractSpinBox *spin) {
    return spin->findChild<QLineEdit *>()->isModified();
}

std::function<void()> keep_typed(QAbstractSpinBox *spin) {
    auto *text = spin->findChild<QLineEdit *>();
    return [text, typed = text->text(), cursor = text->cursorPosition()] {
        text->setText(typed);
        text->setCursorPosition(cursor);
        text->setModified(true);
    };
}
