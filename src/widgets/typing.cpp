#include "widgets/typing.h"

#include <QLineEdit>

void follow_typing(QAbstractSpinBox *spin) {
    auto *text = spin->findChild<QLineEdit *>();
    // A text that the field corrects while it is typed, such as its decimal separator, would lose the mark.
    QObject::connect(text, &QLineEdit::textEdited, text, [text] { text->setModified(true); });
    QObject::connect(spin, &QAbstractSpinBox::editingFinished, text, [text] { text->setModified(false); });
}

bool is_typed(const QAbstractSpinBox *spin) {
    return spin->findChild<QLineEdit *>()->isModified();
}

std::function<void()> keep_typed(QAbstractSpinBox *spin) {
    auto *text = spin->findChild<QLineEdit *>();
    return [text, typed = text->text(), cursor = text->cursorPosition()] {
        if (text->text() == typed)
            return;
        text->setText(typed);
        text->setCursorPosition(cursor);
        text->setModified(true);
    };
}
