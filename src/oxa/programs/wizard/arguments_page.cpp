#include "oxa/programs/wizard/arguments_page.h"

#include <algorithm>

#include <QListWidget>
#include <QTreeWidget>

namespace oxa {

// Returns how many of the arguments or variables come from the language's settings. The user's follow them.
static int offset_of(const KnownProgram &program, const QString &kind) {
    return std::max(0, int(program.info.options.number("editable_" + kind + "_offset")));
}

ProgramPageArguments::ProgramPageArguments(const QString &title_prefix)
    : form_(this), show_environment_(new QCheckBox("Show Environment")) {
    setTitle(title_prefix + "Arguments and Environment");
    arguments_ = form_.add_items("Arguments:", new QListWidget, {"arguments", "argument"}, {"<new argument %1>"}, "");
    form_.add_line("line");
    form_.add_field(show_environment_, "check_show_environment");

    auto *environment = new QTreeWidget;
    environment->setHeaderLabels({"Name", "Value"});
    environment->setRootIsDecorated(false);
    environment->setColumnWidth(0, 150);
    environment->addTopLevelItems({
        new QTreeWidgetItem({"PATH", "/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin"}),
        new QTreeWidgetItem({"LANG", "en_US.UTF-8"}),
    });
    environment_ = form_.add_items("Environment:", environment, {"environment", "environment_variable"},
                                   {"<new name %1>", "<new value %1>"}, "");
    environment_check_ = new FieldCheck(static_cast<QLabel *>(environment_.widgets.front()), [this] {
        return std::ranges::none_of(environment_.editor->rows(), [](const QStringList &variable) {
            return variable.first().isEmpty() || variable.first().contains('=');
        });
    });
    connect(environment_.editor, &ItemEditor::changed, environment_check_, &FieldCheck::update);
    connect(environment_check_, &FieldCheck::flipped, this, &ProgramPage::completeChanged);
    connect(show_environment_, &QCheckBox::toggled, this,
            [this](bool shown) { show_all(environment_.widgets, shown); });
}

void ProgramPageArguments::initializePage() {
    set_formatted_sub_title(
        "Specify the arguments to be passed to the {language} program [{name}] and its environment.");
    const Language *language = program_wizard().language();
    findChild<QLabel *>("label_arguments_help")->setText(language ? language->arguments_help : "");
    findChild<QLabel *>("label_environment_help")
        ->setText(QString("This list of environment variables will be set for the %1 program.")
                      .arg(language ? language->display_name : ""));
    show_environment_->setChecked(false);
    show_all(environment_.widgets, false);
    arguments_.editor->reset();
    environment_.editor->reset();
    if (!edited())
        return;
    const Command &command = edited()->info.command;
    arguments_.editor->set_texts(command.arguments.mid(offset_of(*edited(), "arguments")));
    std::vector<QStringList> variables;
    for (const QString &variable : command.environment.mid(offset_of(*edited(), "environment")))
        variables.push_back({variable.section('=', 0, 0), variable.section('=', 1)});
    environment_.editor->set_rows(variables);
}

QStringList ProgramPageArguments::get_environment() const {
    QStringList environment;
    for (const QStringList &variable : environment_.editor->rows())
        environment += variable.join('=');
    return environment;
}

std::vector<ProgramChange> ProgramPageArguments::changes() const {
    Command command = edited()->info.command;
    command.arguments = command.arguments.mid(0, offset_of(*edited(), "arguments")) + get_arguments();
    command.environment = command.environment.mid(0, offset_of(*edited(), "environment")) + get_environment();
    return {{"arguments and environment", [command](const Program &program) { program.set_command(command); }}};
}

} // namespace oxa
