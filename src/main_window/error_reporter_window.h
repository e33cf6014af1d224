#pragma once

#include <QCheckBox>
#include <QWidget>

// Shows an error report, which the user can save or send by mail. Its end ends the event loop with the exit code
// that the crash reporter expects.
class ErrorReporter : public QWidget {
public:
    // Text before the first "!!!" is a hint, all after it the report.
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

// What main() does instead of everything else when it is started with "--error-report": shows the report that
// arrives on standard input. Returns the exit code.
int show_error_report(int argc, char **argv);
