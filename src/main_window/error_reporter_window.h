#pragma once

#include <QCheckBox>
#include <QWidget>

// Shows an error report, which the user can save or send by mail. Closing the window ends the event loop with the exit
// code that the crash reporter expects.
class ErrorReporter : public QWidget {
public:
    // The text before the first "!!!" is a hint, the rest is the report.
    explicit ErrorReporter(const QString &hint_and_report);

private:
    void send_report();
    void save_report();
    void closeEvent(QCloseEvent *event) override;

    QString report_;
    QString mail_link_;
    QCheckBox *show_again_;
    bool quit_program_ = false;
};

// Runs instead of the viewer if the program is started with "--error-report". Shows the report from standard input and
// returns the exit code.
int show_error_report(int argc, char **argv);
