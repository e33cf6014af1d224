#pragma once

#include <stop_token>

#include <QDialog>
#include <QPlainTextEdit>
#include <QPushButton>

#include "oxa/programs/wizard/program_wizard.h"

namespace oxa {

// Runs a build script in a folder on the board: "make_helper", "fpcmake_helper" or "lazbuild_helper". The result's
// output contains stdout and stderr, without white space at the end.
ScriptResult compile(const ScriptRunner &scripts, const QString &script, const QString &folder,
                     const QStringList &arguments);
QString tools_of_build_script(const QString &script); // e.g. "fpcmake and make"

// Compiles a program that is on the board, with the options that are stored with it.
class CompileDialog final : public QDialog {
public:
    CompileDialog(QWidget *parent, const BoardContext &board, const Language &language, const KnownProgram &program);
    ~CompileDialog() override;

private:
    struct Build { // one per button
        const char *text, *script, *options;
        QStringList more_options;
    };

    void run(const Build &build);
    void cancel();
    void set_running(bool running);

    const BoardContext &board_;
    const Language &language_;
    const KnownProgram program_;
    QPlainTextEdit *const log_;
    std::vector<QPushButton *> builds_;
    QPushButton *cancel_;
    std::stop_source job_;
};

} // namespace oxa
