#include "oxa/programs/wizard/language_page.h"

#include <algorithm>

#include <QListWidget>
#include <QSignalBlocker>

namespace oxa {

namespace {

const QString ALL_FILES = "All Files", NO_COMMAND = "/bin/false";

// Returns a text such as "The specified Python command will be executed with the -c option."
QString mode_help(const Language &language, const StartMode &mode) {
    if (mode.api_name == QString("main_class"))
        return "The specified Java class has to contain the main() method.";
    if (mode.api_name == QString("jar_file"))
        return "The specified Java archive has to contain the main() method and will be executed with the -jar option.";
    const QString noun = QString(mode.api_name).section('_', 0, 0);
    const QString help = QString("The specified %1 %2 will be executed").arg(language.word, noun);
    return *mode.flag ? help + " with the " + mode.flag + " option." : help + '.';
}

} // namespace

QString get_program_url(const QString &identifier) {
    return "http://oxa-quorb/programs/" + identifier + "/bin/";
}

QString ProgramPageLanguage::Mode::value() const {
    return file ? file->currentText() : text ? text->text() : QString();
}

void ProgramPageLanguage::Mode::set_value(const QString &value) const {
    if (file)
        set_current_text(file, value);
    else if (text)
        text->setText(value);
}

ProgramPageLanguage::ProgramPageLanguage(const Language &language, const QString &title_prefix)
    : ProgramPageLanguage(DerivedPage(), language, title_prefix) {
    add_version_row();
    add_start_modes();
    add_advanced_options();
    finish_form();
}

ProgramPageLanguage::ProgramPageLanguage(DerivedPage, const Language &language, const QString &title_prefix)
    : language_(language), form_(this) {
    setTitle(title_prefix + language.display_name + " Configuration");
}

void ProgramPageLanguage::add_version_row() {
    version_ = new QComboBox;
    version_->addItem("Fetching Versions...");
    version_->setEnabled(false);
    const bool has_web_interface = language_.start_modes.back().is_web_interface();
    version_widgets_ = form_.add(QString(language_.version_title) + ':', has_web_interface ? "label_version" : "label",
                                 version_, "combo_version");
}

void ProgramPageLanguage::add_start_modes() {
    start_mode_ = new QComboBox;
    for (const StartMode &mode : language_.start_modes)
        start_mode_->addItem(mode.display_name);
    form_.add("Start Mode:", language_.api_name == QString("python") ? "label_3" : "label_start_mode", start_mode_,
              "combo_start_mode");

    for (const StartMode &mode : language_.start_modes) {
        const QString name = mode.api_name, title = mode.display_name;
        Mode row{&mode, {}};
        const auto add = [&row](const Widgets &widgets) {
            row.widgets.insert(row.widgets.end(), widgets.begin(), widgets.end());
        };
        switch (mode.input) {
        case StartMode::file:
            add(form_.add(title + ':', "label_" + name, row.file = make_path_combo(), "combo_" + name));
            row.type = new QComboBox;
            row.type->addItems({ALL_FILES, language_.file_type});
            row.type->setCurrentIndex(1);
            add(form_.add(title + " Type:", "label_" + name + "_type", row.type, "combo_" + name + "_type"));
            add(form_.add_help(mode_help(language_, mode), "label_" + name + "_help"));
            connect(row.type, qOverload<int>(&QComboBox::currentIndexChanged), this, [this, row] { offer_files(row); });
            break;
        case StartMode::find:
            add(form_.add(title + ':', "label_" + name, row.file = make_path_combo(), "combo_" + name));
            row.error = static_cast<QLabel *>(form_.add_help("", "label_" + name + "_error").front());
            row.error->setTextFormat(Qt::RichText);
            add({row.error});
            add(form_.add_help(mode_help(language_, mode), "label_" + name + "_help"));
            break;
        case StartMode::text:
            add(form_.add(title + ':', "label_" + name, row.text = new QLineEdit, "edit_" + name));
            add(form_.add_help(mode_help(language_, mode), "label_" + name + "_help"));
            break;
        case StartMode::none:
            add(form_.add_help(QString("The OXA Quorb web server will automatically try to execute index%1 if the URL "
                                       "below is accessed.")
                                   .arg(language_.file_endings.first()),
                               "label_web_interface_help"));
            url_ = new QLabel;
            url_->setTextFormat(Qt::PlainText);
            url_->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
            add(form_.add("URL:", "label_url_title", url_, "label_url"));
        }
        if (mode.input != StartMode::none) {
            auto *check =
                new FieldCheck(static_cast<QLabel *>(row.widgets.front()), [row] { return !row.value().isEmpty(); });
            row.file ? check->watch(row.file) : check->watch(row.text);
            connect(check, &FieldCheck::flipped, this, &ProgramPage::completeChanged);
        }
        modes_.push_back(row);
    }
}

void ProgramPageLanguage::add_advanced_options() {
    advanced_ = new QCheckBox("Show Advanced Options");
    working_directory_ = make_path_combo({"."});
    advanced_widgets_ = form_.add_line("line");
    advanced_widgets_.push_back(form_.add_field(advanced_, "check_show_advanced_options").front());
    const Widgets directory =
        form_.add("Working Directory:", "label_working_directory", working_directory_, "combo_working_directory");
    directory_check_ = new FieldCheck(static_cast<QLabel *>(directory.front()),
                                      [this] { return is_path_inside(working_directory_->currentText()); });
    directory_check_->watch(working_directory_);
    connect(directory_check_, &FieldCheck::flipped, this, &ProgramPage::completeChanged);

    options_ = form_.add_items(QString(language_.options_title) + ':', new QListWidget, {"options", "option"},
                               {"<new " + QString(language_.new_option) + " %1>"},
                               QString("This list of options will be passed to %1.").arg(language_.options_taker));
    options_.widgets.insert(options_.widgets.end(), directory.begin(), directory.end());
}

void ProgramPageLanguage::finish_form() {
    form_.add_spacer();
    connect(advanced_, &QCheckBox::toggled, this, &ProgramPageLanguage::update_ui_state);
    connect(start_mode_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        update_ui_state();
        emit completeChanged();
    });
}

void ProgramPageLanguage::initializePage() {
    set_formatted_sub_title("Specify how the {language} program [{name}] should be executed.");
    if (version_)
        program_wizard().context.versions.when_known(
            language_.interpreter, this, [this](const ExecutableVersions::List &versions) { fill_versions(versions); });
    if (url_)
        url_->setText(get_program_url(get_field("identifier").toString()));
    start_mode_->setCurrentIndex(0);
    for (const Mode &mode : modes_) {
        mode.set_value({});
        if (mode.type)
            mode.type->setCurrentIndex(1);
        offer_files(mode);
    }
    advanced_->setChecked(false);
    working_directory_->clear();
    working_directory_->addItem(".");
    for (const QString &directory : program_wizard().available_directories()) {
        if (directory != ".")
            working_directory_->addItem(directory);
    }
    if (options_.editor)
        options_.editor->reset();
    if (edited())
        load(*edited());
    update_ui_state();
}

void ProgramPageLanguage::load(const KnownProgram &program) {
    const ProgramOptions &options = program.info.options;
    start_mode_->setCurrentIndex(language_.start_mode_index(options));
    for (const Mode &mode : modes_)
        mode.set_value(options.text(language_.key(mode.mode->api_name)));
    set_current_text(working_directory_, program.info.command.working_directory);
    options_.editor->set_texts(options.texts(language_.key("options")));
}

// Fills the file chooser of a start mode. If there is only one file, it is selected.
void ProgramPageLanguage::offer_files(const Mode &mode) {
    if (!mode.type)
        return;
    const bool all = mode.type->currentIndex() == 0;
    QStringList files = program_wizard().available_files();
    files.sort();
    mode.file->clear();
    for (const QString &file : files) {
        const auto ends_so = [&](const QString &ending) { return file.toLower().endsWith(ending); };
        if (all || std::ranges::any_of(language_.file_endings, ends_so))
            mode.file->addItem(file);
    }
    if (mode.file->count() != 1)
        mode.file->clearEditText();
}

void ProgramPageLanguage::fill_versions(const ExecutableVersions::List &versions) {
    version_->clear();
    for (const ExecutableVersion &version : versions)
        version_->addItem(version.version, version.executable);
    if (edited() && edited()->info.command.executable != NO_COMMAND)
        choose_executable(edited()->info.command.executable);
    version_->setEnabled(true);
    emit completeChanged();
}

void ProgramPageLanguage::choose_executable(const QString &executable) {
    if (!executable.isEmpty() && version_->findData(executable) < 0)
        version_->addItem("<unknown>", executable);
    version_->setCurrentIndex(std::max(0, version_->findData(executable)));
}

void ProgramPageLanguage::update_ui_state() {
    for (const Mode &mode : modes_)
        show_all(mode.widgets, mode.mode == current_mode().mode);
    show_all(version_widgets_, !is_web_interface());
    show_all(advanced_widgets_, !is_web_interface());
    show_all(options_.widgets, has_advanced_options());
}

bool ProgramPageLanguage::isComplete() const {
    if (is_web_interface())
        return true;
    return (!version_ || version_->currentData().isValid()) && !current_mode().value().isEmpty() &&
           directory_check_->is_complete();
}

std::optional<Command> ProgramPageLanguage::command() const {
    if (is_web_interface())
        return {};
    Command command{.executable = version_->currentData().toString(),
                    .arguments = options_.editor->texts(),
                    .working_directory = working_directory_->currentText()};
    if (*current_mode().mode->flag)
        command.arguments += current_mode().mode->flag;
    command.arguments += current_mode().value();
    return command;
}

ProgramPageLanguage::Options ProgramPageLanguage::options() const {
    Options options{{language_.key("start_mode"), current_mode().mode->api_name}};
    for (const Mode &mode : modes_) {
        if (!mode.mode->is_web_interface())
            options.emplace_back(language_.key(mode.mode->api_name), mode.value());
    }
    if (options_.editor)
        options.emplace_back(language_.key("options"), options_.editor->texts());
    return options;
}

QString ProgramPageLanguage::summary_line(const QString &title, const QString &value) {
    return title + ": " + value.toHtmlEscaped() + "<br/>";
}

QString ProgramPageLanguage::html_summary() const {
    const StartMode &mode = *current_mode().mode;
    const QString start_mode = summary_line("Start Mode", mode.display_name);
    if (mode.is_web_interface())
        return start_mode;
    return summary_line(language_.version_title, version_->currentText()) + start_mode +
           summary_line(mode.display_name, current_mode().value()) + more_summary() +
           summary_line("Working Directory", working_directory_->currentText()) +
           summary_line(language_.options_title, options_.editor->texts().join(' '));
}

// Replaces only the first arguments and environment variables: the others belong to the arguments page. If the program
// runs in a web server or browser, it has no command. Then also clears the schedule, or the board would keep starting
// NO_COMMAND.
std::vector<ProgramChange> ProgramPageLanguage::changes() const {
    const auto rest = [&](const QStringList &texts, const QString &offset) {
        return texts.mid(std::max(0, int(edited()->info.options.number(offset))));
    };
    const Command &before = edited()->info.command;
    Command command{.executable = NO_COMMAND, .working_directory = "."};
    int arguments = 0, variables = 0;
    std::vector<ProgramChange> changes;
    if (const std::optional<Command> mine = this->command()) {
        command = *mine;
        arguments = command.arguments.size();
        variables = command.environment.size();
        command.arguments += rest(before.arguments, "editable_arguments_offset");
        command.environment += rest(before.environment, "editable_environment_offset");
    } else {
        changes.push_back({"schedule", [](const Program &program) { program.set_schedule({}); }});
    }
    Options options = this->options();
    options.emplace_back("editable_arguments_offset", arguments);
    options.emplace_back("editable_environment_offset", variables);
    changes.push_back({"command", [command](const Program &program) { program.set_command(command); }});
    changes.push_back({"custom options", [options](const Program &program) {
                           for (const auto &[name, value] : options)
                               program.set_option(name, value);
                       }});
    return changes;
}

} // namespace oxa
