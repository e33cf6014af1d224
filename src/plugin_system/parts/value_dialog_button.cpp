#include "plugin_system/parts/value_dialog_button.h"

#include <QHBoxLayout>
#include <QInputDialog>
#include <QLineEdit>
#include <QSpinBox>

#include "bindings/checked.h"
#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"

ValueDialogButton::ValueDialogButton(PluginBase &tab, const QString &initial_text, const Dialog &dialog,
                                     const Access<uint16_t> &access)
    : tab_(tab), dialog_(dialog), access_(access), value_(new FixedSizeLabel(initial_text)), button_(new QToolButton) {
    button_->setText("...");
    connect(button_, &QToolButton::clicked, this, &ValueDialogButton::ask);
    setFocusProxy(button_);

    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(value_);
    layout->addWidget(button_);
    layout->addStretch();
}

void ValueDialogButton::set_label(const QString &text) {
    named(button_, text)->setAccessibleName(text);
}

void ValueDialogButton::ask() {
    auto *dialog = new QInputDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setInputMode(QInputDialog::IntInput);
    dialog->setIntRange(dialog_.minimum, dialog_.maximum);
    dialog->setIntStep(dialog_.step);
    dialog->setLabelText(dialog_.label);
    dialog->setWindowTitle(dialog_.title);

    // The dialog opens before the device has answered. Until then, its number is only valid if the user has set it or
    // has started to.
    const auto is_valid = std::make_shared<bool>(false);
    const auto make_valid = [is_valid] { *is_valid = true; };
    auto *spin = dialog->findChild<QSpinBox *>();
    connect(dialog, &QInputDialog::intValueChanged, this, make_valid);
    connect(spin->findChild<QLineEdit *>(), &QLineEdit::textEdited, this, make_valid);
    tab_.read_for(dialog, access_.read, [dialog, spin, is_valid](int value) {
        if (std::exchange(*is_valid, true))
            return;
        dialog->setIntValue(value);
        spin->selectAll(); // so that typing replaces the number
    });
    connect(dialog, &QInputDialog::intValueSelected, this, [this, is_valid](int value) {
        if (*is_valid)
            tab_.queue([write = access_.write, value] { write(checked<uint16_t>(value)); }, Ignore{},
                       OnFailure::ignore);
    });
    dialog->open();
}
