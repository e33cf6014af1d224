#include "widgets/typing.h"

#include <QLineEdit>

void follow_typing(QAbstractSpinBox *spin) {
    QObject::connect(spin, &QAbstractSpinBox::editingFinished, spin,
                     [text = spin->findChild<QLineEdit *>()] { text->setModified(false); });
}

bool is_typed(const QAbstractSpinBox *spin) {
    return spin->findChild<QLineEdit *>()->isModified();
}
