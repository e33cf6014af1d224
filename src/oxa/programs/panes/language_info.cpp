#include "oxa/programs/panes/language_info.h"

#include <algorithm>

#include "oxa/programs/compile_dialog.h"
#include "oxa/programs/panes/value_row.h"
#include "oxa/programs/wizard/language_page.h"

namespace oxa {

ProgramInfoLanguage::ProgramInfoLanguage(const Language &language, ExecutableVersions &versions,
                                         const BoardContext &board)
    : language_(language), board_(board), form_(this) {
    layout()->setContentsMargins(0, 0, 0, 0);
    if (*language.interpreter) {
        const bool has_own_name = is("java") || language.start_modes.back().is_web_interface();
        version_ = add_row(language.version_title, is("javascript") ? "label_flavor" : "label_version",
                           has_own_name ? "label_version_title" : "label");
    }
    start_mode_ = add_row("Start Mode", "label_start_mode", is("javascript") ? "label_start_mode_title" : "label_2");
    for (const StartMode &mode : language.start_modes)
        modes_.push_back(mode.is_web_interface() ? add_row("URL", "label_url")
                                                 : add_row(mode.display_name, QString("label_") + mode.api_name));
    if (is_compiled())
        compile_from_source_ = add_row("Compile From Source", "label_compile_from_source");
    if (is("delphi"))
        build_system_ = add_row("Build System", "label_build_system");
    if (is("java")) {
        show_class_path_ = add_switch("Show Class Path", "check_show_class_path", "line_2");
        class_path_ = add_row("Class Path", "label_class_path");
        advanced_widgets_.clear();
    }
    show_advanced_options_ = add_switch("Show Advanced Options", "check_show_advanced_options", "line");
    working_directory_ = add_row("Working Directory", "label_working_directory");
    options_ = add_row(language.options_title, is_compiled() ? "label_make_options" : "label_options");
    if (is("delphi"))
        lazbuild_options_ = add_row("Lazbuild Options", "label_lazbuild_options");

    if (*language.interpreter)
        versions.when_known(language.interpreter, this, [this](const ExecutableVersions::List &versions) {
            versions_ = versions;
            update_ui_state();
        });
}

Widgets ProgramInfoLanguage::add_row(const QString &title, const QString &name, const QString &title_name) {
    return add_value(form_, title + ':', title_name.isEmpty() ? name + "_title" : title_name, name);
}

QCheckBox *ProgramInfoLanguage::add_switch(const QString &text, const QString &name, const QString &line_name) {
    auto *check = new QCheckBox(text);
    advanced_widgets_ = form_.add_line(line_name);
    advanced_widgets_.push_back(form_.add_field(check, name).front());
    connect(check, &QCheckBox::toggled, this, &ProgramInfoLanguage::update_ui_state);
    return check;
}

void ProgramInfoLanguage::show(const KnownProgram &program) {
    program_ = program;
    update_ui_state();
}

void ProgramInfoLanguage::update_ui_state() {
    if (!program_)
        return;
    const ProgramInfo &info = program_->info;
    const ProgramOptions &options = info.options;
    const auto list = [&](const char *option) { return options.texts(language_.key(option)).join('\n'); };
    const auto when = [](bool shown, const QString &text) { return shown ? std::optional(text) : std::nullopt; };

    const StartMode &mode = language_.start_mode(options);
    const bool runs_on_board = !has_program_start_mode_web_interface(options);
    set_value(version_, when(runs_on_board || is("javascript"), version_text()));
    set_value(start_mode_, when(runs_on_board || !is("javascript"), mode.display_name));
    for (size_t i = 0; i < modes_.size(); ++i) {
        const StartMode &row = language_.start_modes[i];
        const QString value = row.is_web_interface()
                                  ? get_program_url(info.identifier)
                                  : options.text(language_.key(row.api_name), is_compiled() ? "" : "<unknown>");
        set_value(modes_[i], when(&row == &mode && (runs_on_board || row.is_web_interface()), value));
    }

    const bool compiles = is_compiled() && options.flag(language_.key("compile_from_source"));
    const bool uses_lazbuild = options.text("delphi.build_system") == "lazbuild" && is("delphi");
    set_value(compile_from_source_, compiles ? "Enabled" : "Disabled");
    set_value(build_system_, when(compiles, uses_lazbuild ? "lazbuild" : "fpcmake"));
    set_value(class_path_, when(show_class_path_ && show_class_path_->isChecked(), list("class_path")));

    const bool advanced = runs_on_board && show_advanced_options_->isChecked();
    show_all(advanced_widgets_, runs_on_board);
    set_value(working_directory_, when(advanced, info.command.working_directory));
    set_value(options_, is_compiled() ? when(advanced && compiles && !uses_lazbuild, list("make_options"))
                                      : when(advanced, list("options")));
    set_value(lazbuild_options_, when(advanced && compiles && uses_lazbuild, list("lazbuild_options")));
}

QString ProgramInfoLanguage::version_text() const {
    const bool is_javascript = is("javascript");
    if (is_javascript && has_program_start_mode_web_interface(program_->info.options))
        return "Client-Side";
    if (!versions_)
        return is_javascript ? "Fetching Node.js Versions..." : "Fetching Versions...";
    const auto used = std::ranges::find(*versions_, program_->info.command.executable, &ExecutableVersion::executable);
    const QString version = used == versions_->end() ? "" : used->version;
    if (is_javascript)
        return version.isEmpty() ? "Server-Side (Node.js)" : "Server-Side (Node.js " + version + ')';
    return used == versions_->end() ? "<unknown>" : version;
}

std::optional<ProgramInfoLanguage::Action> ProgramInfoLanguage::action() {
    if (!is_compiled() || !program_ || !program_->info.options.flag(language_.key("compile_from_source")))
        return {};
    return Action{"Compile", [this] {
                      if (!action() || compile_dialog_)
                          return;
                      compile_dialog_ = new CompileDialog(this, board_, language_, *program_);
                      compile_dialog_->setAttribute(Qt::WA_DeleteOnClose);
                      compile_dialog_->open();
                  }};
}

} // namespace oxa
