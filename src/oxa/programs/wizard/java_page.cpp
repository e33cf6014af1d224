#include "oxa/programs/wizard/java_page.h"

#include <QInputDialog>
#include <QListWidget>
#include <QTimer>

#include "oxa/programs/busy_dialog.h"
#include "oxa/programs/wizard/java_classes.h"
#include "plugin_system/messages.h"

namespace oxa {

static const QString BINDINGS = "/usr/quenlo/bindings/java/Quenlo.jar"; // every board has them

ProgramPageJava::ProgramPageJava(const Language &language, const QString &title_prefix)
    : ProgramPageLanguage(DerivedPage(), language, title_prefix),
      class_path_list_(new QListWidget),
      show_class_path_(new QCheckBox("Show Class Path")) {
    add_version_row();
    add_start_modes();
    form_.add_line("line_2");
    form_.add_field(show_class_path_, "check_show_class_path");
    class_path_ = form_.add_items("Class Path:", class_path_list_, {"class_path", "class_path_entry"}, {},
                                  "This list of class path entries will be passed to the Java virtual machine (JVM).");
    add_advanced_options();
    finish_form();
    connect(show_class_path_, &QCheckBox::toggled, this, &ProgramPageJava::update_ui_state);
    connect(class_path_.editor->buttons().front(), &QPushButton::clicked, this, &ProgramPageJava::add_class_path_entry);
}

void ProgramPageJava::initializePage() {
    show_class_path_->setChecked(false);
    main_class().file->clear();
    main_class().error->clear();
    fill_class_path();
    ProgramPageLanguage::initializePage();
    if (edited())
        QTimer::singleShot(0, this, &ProgramPageJava::search_board); // after the page is shown
    else
        search_uploads();
}

void ProgramPageJava::load(const KnownProgram &program) {
    ProgramPageLanguage::load(program);
    class_path_.editor->set_texts(program.info.options.texts("java.class_path"));
}

void ProgramPageJava::update_ui_state() {
    ProgramPageLanguage::update_ui_state();
    main_class().error->setVisible(start_mode_->currentIndex() == 0 && !main_class().error->text().isEmpty());
    show_all(class_path_.widgets, show_class_path_->isChecked());
}

QString ProgramPageJava::bin_directory() const {
    return (edited() ? edited()->info.root_directory : "/home/qn/programs/" + get_field("identifier").toString()) +
           "/bin";
}

void ProgramPageJava::fill_class_path() {
    QStringList files = program_wizard().available_files(), class_path;
    files.sort();
    class_path_candidates_ = QStringList{"."};
    for (const QString &file : files) {
        const QString directory = file.section('/', 0, -2);
        if (!directory.isEmpty() && !class_path_candidates_.contains(directory))
            class_path_candidates_ += directory;
        if (file.endsWith(".jar")) {
            class_path_candidates_ += file;
            class_path += file;
        } else if (file.endsWith(".class") || file.endsWith(".properties")) {
            class_path += directory;
        }
    }
    class_path_candidates_ += BINDINGS;
    class_path_.editor->set_texts(class_path + QStringList{BINDINGS});
}

void ProgramPageJava::add_class_path_entry() {
    auto *dialog = new QInputDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle("Add Class Path Entry");
    dialog->setLabelText("Enter/Choose new class path entry:");
    dialog->setComboBoxItems(class_path_candidates_);
    dialog->setComboBoxEditable(true);
    dialog->setTextValue("");
    dialog->setOkButtonText("Add");
    connect(dialog, &QInputDialog::textValueSelected, this, [this](const QString &entry) {
        if (entry.isEmpty())
            return show_error("Add Class Path Entry Error", "A valid class path entry cannot be empty.", window());
        class_path_.editor->append({entry});
        class_path_list_->setCurrentRow(class_path_list_->count() - 1);
    });
    dialog->open();
}

// Offers the main classes that function finds. Even if it fails or is cancelled, the user can type one.
template <class F> void ProgramPageJava::search(F function) {
    QComboBox *combo = main_class().file;
    const QString stored = combo->currentText();
    const auto finish = [this, combo](const QString &error = {}) {
        main_class().error->setText(error.isEmpty() ? "" : "<b>Error:</b> " + error.toHtmlEscaped());
        combo->setEnabled(true);
        update_ui_state();
        emit completeChanged();
    };
    combo->setEnabled(false);
    run_behind_dialog(
        window(), edited() ? "Edit Program" : "New Program", "Collecting Java main classes", std::move(function),
        [=, this](const QStringList &classes) {
            combo->clear();
            combo->addItems(classes);
            if (edited() || classes.size() != 1)
                set_current_text(combo, stored);
            finish();
        },
        [=](const Failure &failure) { finish(failure.text()); }, [=] { finish(); });
}

void ProgramPageJava::search_uploads() {
    const auto *files = program_wizard().visited<ProgramPageFiles>(ProgramWizard::PAGE_FILES);
    if (!files || files->get_uploads().empty())
        return;
    search([uploads = files->get_uploads()] { return get_main_classes_from_class_or_jar(uploads); });
}

void ProgramPageJava::search_board() {
    search([scripts = program_wizard().context.board.scripts, directory = bin_directory()] {
        QStringList classes;
        const auto places = scripts.run_packed("java_main_classes", {directory});
        for (const auto &[name, place] : places.items())
            classes += QString::fromStdString(name);
        classes.sort();
        return classes;
    });
}

std::optional<Command> ProgramPageJava::command() const {
    std::optional<Command> command = ProgramPageLanguage::command();
    QStringList class_path = class_path_.editor->texts();
    if (!class_path.isEmpty()) {
        for (QString &entry : class_path) {
            if (!entry.startsWith('/'))
                entry.prepend(bin_directory() + '/');
        }
        const int place = options_.editor->texts().size(); // after the JVM options
        command->arguments.insert(place, "-cp");
        command->arguments.insert(place + 1, class_path.join(':'));
    }
    return command;
}

ProgramPageLanguage::Options ProgramPageJava::options() const {
    Options options = ProgramPageLanguage::options();
    options.emplace_back("java.class_path", class_path_.editor->texts());
    return options;
}

QString ProgramPageJava::more_summary() const {
    return summary_line("Class Path", class_path_.editor->texts().join(':'));
}

} // namespace oxa
