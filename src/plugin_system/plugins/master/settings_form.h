#pragma once

#include <functional>
#include <list>
#include <memory>

#include <QPushButton>

#include "plugin_system/parts/question.h"
#include "plugin_system/parts/save_and_tell.h"

namespace master {

// A form with settings that a device has stored, and a button that saves them all.
class SettingsForm : public QWidget {
public:
    // Asks for what the device hasn't answered yet. Each start of the tab does so; a form that is made later has to be
    // told.
    void read();

protected:
    SettingsForm(PluginBase &tab, const QString &save_button_text, const SaveTexts &texts);

    // Reads some of the settings on the background worker, and shows them. Nothing can be entered or saved before all
    // reads are answered: what is shown then would replace the one, and the form's first values what is stored.
    template <class Read, class Show> void read_settings(Read read, Show show);

    // Takes the settings from the form and returns what writes them, reads them back and tells whether both agree. That
    // runs on the background worker. Throws std::invalid_argument with a text for the user.
    virtual std::function<SaveResult()> prepare_save() = 0;

    PluginBase &tab;
    QPushButton *const save_button; // the form has to place it

private:
    using Questions = std::list<std::function<void()>>;

    void save();
    void take_answer(Questions::iterator question);
    void lock_fields(bool locked); // but not the buttons, such as the one for new firmware

    const SaveTexts texts_;
    Questions unanswered_;
};

template <class Read, class Show> void SettingsForm::read_settings(Read read, Show show) {
    const auto place = unanswered_.emplace(unanswered_.end());
    *place = [=, this, question = std::make_shared<Question>(tab)] {
        question->ask(read, [=, this](const auto &settings) {
            show(settings);
            take_answer(place);
        });
    };
}

} // namespace master
