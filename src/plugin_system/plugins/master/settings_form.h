#pragma once

#include <functional>
#include <list>
#include <memory>

#include <QPushButton>

#include "plugin_system/parts/question.h"
#include "plugin_system/parts/save_and_tell.h"

namespace master {

// A form with the settings stored by a device, and a button that saves them all.
class SettingsForm : public QWidget {
public:
    // Reads the settings that haven't been read yet, as each start of the tab does. For forms created while it runs.
    void read();

protected:
    SettingsForm(PluginBase &tab, const QString &save_button_text, const SaveTexts &texts);

    // Adds settings that read() gets from the device and passes to show. Until all have been read, the form is
    // disabled: answers would overwrite the user's input, and saving would store initial values.
    template <class Read, class Show> void read_settings(Read read, Show show);

    // Takes the settings from the form. Returns a function for the background worker that writes them, reads them back
    // and returns whether both agree. Throws std::invalid_argument with a message for the user, or std::out_of_range.
    virtual std::function<SaveResult()> prepare_save() = 0;

    PluginBase &tab;
    QPushButton *const save_button; // placed by the derived class

private:
    using Questions = std::list<std::function<void()>>;

    void save();
    void take_answer(Questions::iterator question);
    void lock_fields(bool locked); // not the buttons, e.g. the one for updating the firmware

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
