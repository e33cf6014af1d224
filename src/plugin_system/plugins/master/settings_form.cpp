#include "plugin_system/plugins/master/settings_form.h"

#include <stdexcept>

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>

#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/value_control.h"

namespace master {

SettingsForm::SettingsForm(PluginBase &tab, const QString &save_button_text, const SaveTexts &texts)
    : tab(tab), save_button(named(new QPushButton(save_button_text))), texts_(texts) {
    save_button->setEnabled(false);
    connect(save_button, &QPushButton::clicked, this, [this] { save(); });
    connect(&tab, &PluginBase::started, this, &SettingsForm::read);
}

void SettingsForm::read() {
    lock_fields(!unanswered_.empty());
    for (const auto &ask : unanswered_)
        ask();
}

void SettingsForm::take_answer(Questions::iterator question) {
    unanswered_.erase(question);
    if (!unanswered_.empty())
        return;
    save_button->setEnabled(true);
    lock_fields(false);
}

void SettingsForm::lock_fields(bool locked) {
    const auto lock = [&](const auto &fields) {
        for (QWidget *field : fields)
            forbid(field, save_button, locked);
    };
    lock(findChildren<QAbstractSpinBox *>());
    lock(findChildren<QComboBox *>());
    lock(findChildren<QCheckBox *>());
    lock(findChildren<QLineEdit *>());
}

void SettingsForm::save() {
    try {
        save_and_tell(tab, this, texts_, prepare_save());
    } catch (const std::invalid_argument &error) {
        show_error(texts_.title, error.what());
    } catch (const std::out_of_range &) { // a value that the device can't take
        show_error(texts_.title, texts_.not_saved);
    }
}

} // namespace master
