#include "oxa/programs/wizard/compiled_page.h"

#include <QListWidget>

namespace oxa {

namespace {

const char *const BUILD_SYSTEMS[] = {"fpcmake", "lazbuild"};

// Replaces a placeholder in a help text with a tool of the board, e.g. "<GCC>" with "/usr/bin/gcc (4.9.2)".
void name_tool(QLabel *help, const QString &placeholder, const ExecutableVersion &tool) {
    const QString version = tool.version.isEmpty() ? "" : " (" + tool.version.toHtmlEscaped() + ')';
    help->setText(
        help->text().replace(placeholder.toHtmlEscaped(), "<b>" + tool.executable.toHtmlEscaped() + "</b>" + version));
}

} // namespace

ProgramPageCompiled::ProgramPageCompiled(const Language &language, const QString &title_prefix)
    : ProgramPageLanguage(DerivedPage(), language, title_prefix), compile_(new QCheckBox("Compile From Source")) {
    add_start_modes();
    static_cast<QLabel *>(modes_.front().widgets.back())
        ->setText(
            "The specified executable will be executed. It has to be (cross) compiled for the ARM Hard Float (armhf) "
            "architecture. If \"Compile From Source\" is enabled then use the name of the executable as it will be "
            "<b>after</b> compilation.");
    form_.add_line("line1");
    form_.add_field(compile_, "check_compile_from_source");
    const bool is_c = language.api_name == QString("c");
    const QString tools = is_c ? " For compilation it is assumed that a makefile named \"Makefile\" is present in the "
                                 "working directory. Available compilers are &lt;GCC&gt; and &lt;G++&gt;."
                               : "";
    const auto add_help = [&](const QString &text, const QString &name) {
        auto *help = static_cast<QLabel *>(form_.add_help(text + tools, name).front());
        help->setTextFormat(Qt::RichText);
        return help;
    };
    help_new_ = add_help(
        "If enabled then the executable will be compiled from source on the OXA Quorb during the upload process.",
        "label_compile_from_source_help_new");
    help_edit_ = add_help("If enabled then the executable can be compiled from source on the OXA Quorb.",
                          "label_compile_from_source_help_edit");
    if (!is_c)
        add_build_system();

    advanced_ = new QCheckBox("Show Advanced Options");
    form_.add_line("line2");
    form_.add_field(advanced_, "check_show_advanced_options");
    working_directory_ = make_path_combo({"."});
    options_.widgets =
        form_.add("Working Directory:", "label_working_directory", working_directory_, "combo_working_directory");
    directory_check_ = new FieldCheck(static_cast<QLabel *>(options_.widgets.front()),
                                      [this] { return is_path_inside(working_directory_->currentText()); });
    directory_check_->watch(working_directory_);
    connect(directory_check_, &FieldCheck::flipped, this, &ProgramPage::completeChanged);

    make_options_ =
        form_.add_items("Make Options:", new QListWidget, {"make_options", "make_option"}, {"<new Make option %1>"},
                        "This list of options will be passed to Make, if \"Compile From Source\" is enabled.");
    if (!is_c)
        lazbuild_options_ = form_.add_items(
            "Lazbuild Options:", new QListWidget, {"lazbuild_options", "lazbuild_option"}, {"<new Lazbuild option %1>"},
            "This list of options will be passed to Lazbuild, if \"Compile From Source\" is enabled.");
    finish_form();
    connect(compile_, &QCheckBox::toggled, this, [this] {
        update_ui_state();
        emit completeChanged();
    });
}

void ProgramPageCompiled::add_build_system() {
    build_system_ = new QComboBox;
    build_system_->addItems({"fpcmake", "lazbuild (requires Image Version >= 1.7)"});
    build_system_widgets_ = form_.add("Build System:", "label_build_system", build_system_, "combo_build_system");
    fpcmake_help_ =
        form_.add_help("For compilation it is assumed that a fpcmake file named \"Makefile.fpc\" is present in the "
                       "working directory. &lt;FPC&gt; will be used as compiler.",
                       "label_build_system_fpcmake_help");
    lazbuild_help_ =
        form_.add_help("For compilation it is assumed that a Lazarus project file (*.lpi) is present in the "
                       "working directory. &lt;LAZBUILD&gt; will be used as build tool.",
                       "label_build_system_lazbuild_help");
    for (const Widgets &help : {fpcmake_help_, lazbuild_help_})
        static_cast<QLabel *>(help.front())->setTextFormat(Qt::RichText);
    build_system_check_ = new FieldCheck(static_cast<QLabel *>(build_system_widgets_.front()),
                                         [this] { return !uses_lazbuild() || lazbuild_available_; });
    build_system_check_->watch(build_system_);
    connect(build_system_check_, &FieldCheck::flipped, this, &ProgramPage::completeChanged);
    connect(build_system_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { update_ui_state(); });
}

void ProgramPageCompiled::initializePage() {
    compile_->setChecked(false);
    make_options_.editor->reset();
    ExecutableVersions &versions = program_wizard().context.versions;
    if (is_delphi()) {
        build_system_->setCurrentIndex(0);
        lazbuild_options_.editor->reset();
        versions.when_known("fpc", this, [this](const ExecutableVersions::List &tools) {
            name_tool(static_cast<QLabel *>(fpcmake_help_.front()), "<FPC>", tools.at(0));
        });
        versions.when_known("lazbuild", this, [this](const ExecutableVersions::List &tools) {
            name_tool(static_cast<QLabel *>(lazbuild_help_.front()), "<LAZBUILD>", tools.at(0));
            lazbuild_available_ = !tools.at(0).version.isEmpty();
            if (lazbuild_available_)
                build_system_->setItemText(1, "lazbuild");
            build_system_check_->update();
        });
    } else {
        versions.when_known("gcc", this, [this](const ExecutableVersions::List &tools) {
            for (QLabel *help : {help_new_, help_edit_}) {
                name_tool(help, "<GCC>", tools.at(0));
                name_tool(help, "<G++>", tools.at(1));
            }
        });
    }
    ProgramPageLanguage::initializePage();
}

void ProgramPageCompiled::load(const KnownProgram &program) {
    const ProgramOptions &options = program.info.options;
    modes_.front().set_value(options.text(language_.key("executable")));
    compile_->setChecked(options.flag(language_.key("compile_from_source")));
    set_current_text(working_directory_, program.info.command.working_directory);
    make_options_.editor->set_texts(options.texts(language_.key("make_options")));
    if (is_delphi()) {
        build_system_->setCurrentIndex(options.text("delphi.build_system") == BUILD_SYSTEMS[1]);
        lazbuild_options_.editor->set_texts(options.texts("delphi.lazbuild_options"));
    }
}

void ProgramPageCompiled::update_ui_state() {
    const bool compile = compile_->isChecked();
    help_new_->setVisible(!edited());
    help_edit_->setVisible(bool(edited()));
    show_all(build_system_widgets_, compile);
    show_all(fpcmake_help_, compile && !uses_lazbuild());
    show_all(lazbuild_help_, compile && uses_lazbuild());
    show_all(options_.widgets, advanced_->isChecked());
    show_all(make_options_.widgets, compile && advanced_->isChecked() && !uses_lazbuild());
    show_all(lazbuild_options_.widgets, compile && advanced_->isChecked() && uses_lazbuild());
}

bool ProgramPageCompiled::isComplete() const {
    return ProgramPageLanguage::isComplete() &&
           (!compile_->isChecked() || !build_system_check_ || build_system_check_->is_complete());
}

std::optional<Command> ProgramPageCompiled::command() const {
    const QString executable = current_mode().value();
    return Command{.executable = executable.startsWith('/') ? executable : "./" + executable,
                   .working_directory = working_directory_->currentText()};
}

ProgramPageLanguage::Options ProgramPageCompiled::options() const {
    Options options = ProgramPageLanguage::options();
    options.emplace_back(language_.key("compile_from_source"), compile_->isChecked());
    options.emplace_back(language_.key("make_options"), make_options_.editor->texts());
    if (is_delphi()) {
        options.emplace_back("delphi.build_system", BUILD_SYSTEMS[uses_lazbuild()]);
        options.emplace_back("delphi.lazbuild_options", lazbuild_options_.editor->texts());
    }
    return options;
}

std::optional<ProgramPageCompiled::Build> ProgramPageCompiled::build() const {
    if (!compile_->isChecked())
        return {};
    if (uses_lazbuild())
        return Build{"lazbuild_helper", lazbuild_options_.editor->texts()};
    return Build{is_delphi() ? "fpcmake_helper" : "make_helper", make_options_.editor->texts()};
}

QString ProgramPageCompiled::html_summary() const {
    const bool compile = compile_->isChecked();
    QString summary = summary_line("Start Mode", current_mode().mode->display_name) +
                      summary_line("Executable", current_mode().value()) +
                      summary_line("Compile From Source", compile ? "Enabled" : "Disabled");
    if (compile && is_delphi())
        summary += summary_line("Build System", BUILD_SYSTEMS[uses_lazbuild()]);
    summary += summary_line("Working Directory", working_directory_->currentText());
    if (compile && uses_lazbuild())
        summary += summary_line("Lazbuild Options", lazbuild_options_.editor->texts().join(' '));
    else if (compile)
        summary += summary_line("Make Options", make_options_.editor->texts().join(' '));
    return summary;
}

} // namespace oxa
