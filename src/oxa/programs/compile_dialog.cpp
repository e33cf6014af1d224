#include "oxa/programs/compile_dialog.h"

#include <QFormLayout>
#include <QHBoxLayout>

#include "core/job.h"
#include "oxa/programs/output_log.h"
#include "widgets/controls.h"

namespace oxa {

ScriptResult compile(const ScriptRunner &scripts, const QString &script, const QString &folder,
                     const QStringList &arguments) {
    ScriptResult result = scripts.execute(script, QStringList{folder} + arguments, {.user = USER, .join_errors = true});
    QString &output = result.output;
    while (script == "lazbuild_helper" && output.contains("\n\n\n"))
        output.replace("\n\n\n", "\n");
    while (!output.isEmpty() && output.back().isSpace())
        output.chop(1);
    return result;
}

QString tools_of_build_script(const QString &script) {
    const QString tool = script.section('_', 0, 0);
    return tool == "fpcmake" ? "fpcmake and make" : tool;
}

CompileDialog::CompileDialog(QWidget *parent, const BoardContext &board, const Language &language,
                             const KnownProgram &program)
    : QDialog(parent), board_(board), language_(language), program_(program), log_(make_output_log()) {
    setWindowTitle("Compile Program");
    resize(800, 500);
    auto *buttons = new QHBoxLayout;
    const auto add_button = [&](const QString &text, auto clicked) {
        auto *button = named(new QPushButton(text));
        connect(button, &QPushButton::clicked, this, clicked);
        buttons->addWidget(button);
        return button;
    };

    const auto add_build = [&](const Build &build, bool shown = true) {
        QPushButton *button = add_button(build.text, [this, build] { run(build); });
        button->setVisible(shown);
        builds_.push_back(button);
        return button;
    };
    const bool is_delphi = language.api_name == QString("delphi");
    const bool uses_lazbuild = is_delphi && program.info.options.text("delphi.build_system") == "lazbuild";
    const char *const make = is_delphi ? "fpcmake_helper" : "make_helper";
    for (const Build &build :
         {Build{"Make", make, "make_options", {}}, Build{"Clean", make, "make_options", {"clean"}}})
        add_build(build, !uses_lazbuild)->setAutoDefault(false);
    if (is_delphi) {
        add_build({"Compile", "lazbuild_helper", "lazbuild_options", {}}, uses_lazbuild);
        add_build({"Recompile All", "lazbuild_helper", "lazbuild_options", {"-B"}}, uses_lazbuild);
    }
    cancel_ = add_button("Cancel", [this] { cancel(); });
    cancel_->setAutoDefault(false);
    add_button("Close", [this] { reject(); });
    set_running(false);

    auto *label = new QLabel("Log:");
    label->setObjectName("label_4");
    auto *layout = new QFormLayout(this);
    layout->addRow(label, log_);
    layout->addRow(buttons);
}

CompileDialog::~CompileDialog() {
    job_.request_stop();
}

void CompileDialog::set_running(bool running) {
    if (focusWidget() == cancel_)
        log_->setFocus(); // otherwise "Close" would get the focus, and the next key press would discard the log
    for (QPushButton *button : builds_)
        button->setDisabled(running);
    cancel_->setEnabled(running);
}

void CompileDialog::run(const Build &build) {
    log_->setFocus(); // otherwise "Close" would get the focus, and the next key press would end the run
    set_running(true);
    append_log(log_, "Executing " + (QStringList{tools_of_build_script(build.script)} + build.more_options).join(' ') +
                         "...");
    const ProgramInfo &info = program_.info;
    job_ = run_job(
        this,
        [scripts = board_.scripts, script = QString(build.script),
         folder = info.root_directory + "/bin/" + info.command.working_directory,
         arguments = info.options.texts(language_.key(build.options)) + build.more_options] {
            return compile(scripts, script, folder, arguments);
        },
        [this](const ScriptResult &result) {
            if (!result.output.isEmpty())
                append_log(log_, result.output, LogStyle::preformatted);
            result.exit_code == 0 ? append_log(log_, "...done") : append_log(log_, "...error", LogStyle::bold);
            set_running(false);
        },
        [this](const Failure &failure) {
            append_log(log_, failure.text(), LogStyle::preformatted);
            append_log(log_, "...error", LogStyle::bold);
            set_running(false);
        });
}

void CompileDialog::cancel() {
    job_.request_stop();
    append_log(log_, "...canceled", LogStyle::bold);
    set_running(false);
}

} // namespace oxa
