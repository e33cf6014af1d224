#include "main_window/error_reporter_window.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDesktopServices>
#include <QFile>
#include <QHBoxLayout>
#include <QLabel>
#include <QMessageBox>
#include <QPushButton>
#include <QTextBrowser>
#include <QUrl>
#include <QVBoxLayout>

#include "core/failure.h"
#include "core/resources.h"
#include "core/settings.h"
#include "core/version.h"
#include "main_window/save_with_stamp.h"
#include "widgets/controls.h"
#include "widgets/mac_clipboard.h"
#include "widgets/utilities.h"
#include "widgets/window_filter.h"

static QLabel *wrapped_label(const QString &html) {
    auto *label = new QLabel(html);
    label->setTextFormat(Qt::RichText);
    label->setWordWrap(true);
    label->setTextInteractionFlags(Qt::TextBrowserInteraction);
    return label;
}

ErrorReporter::ErrorReporter(const QString &hint_and_report) : report_(hint_and_report) {
    QString hint;
    if (const int separator = hint_and_report.indexOf("!!!"); separator >= 0) {
        hint = hint_and_report.left(separator);
        report_ = hint_and_report.mid(separator + 3);
    }
    if (hint_and_report.isEmpty())
        report_ = "An unknown error occurred!";
    report_ = demangle_all(report_); // a process that is killed by a signal can't do that itself

    const QString address = get_address("Support");
    const QString body = "PLEASE ALSO DESCRIBE WHAT YOU TRIED TO DO AT THE TIME THE ERROR OCCURRED.\n\n" + report_;
    mail_link_ = "mailto:" + address + "?subject=Quorbv%20Error%20Report&body=" + QUrl::toPercentEncoding(body, "/");

    setWindowTitle(QString("Error - Quorb Viewer ") + QUORBV_VERSION);
    setWindowIcon(load_pixmap("quorbv-icon.png"));
    setMinimumSize(640, 400);
    resize(800, 800);

    auto *title = wrapped_label("<b>Please report this error to <a href=\"" + mail_link_.toHtmlEscaped() + "\">" +
                                address + "</a>.</b>");
    connect(title, &QLabel::linkActivated, this, &ErrorReporter::send_report);
    auto *description = wrapped_label(
        "You can either save the report to a text file by clicking the <b>Save</b> button below and email the file to "
        "us or you can click the <b>Email</b> button below to prepopulate an email in your email program.<br><br>"
        "Please also describe what you tried to do at the time the error occurred.<br/><br/>"
        "If you know what caused the error and could work around it, please tell us anyway. This allows us to improve "
        "the robustness of Quorb Viewer." +
        hint);
    description->setOpenExternalLinks(true);

    auto *browser = new QTextBrowser;
    browser->setObjectName("text_report");
    browser->setAccessibleName("Error Report");
    browser->setHtml("<pre>" + report_.toHtmlEscaped().replace('\n', "<br>") + "</pre>");

    show_again_ = named(new QCheckBox("Show this error again"));
    show_again_->setChecked(true);

    auto *buttons = new QHBoxLayout;
    const auto add_button = [&](const QString &text, auto on_click) {
        auto *button = named(new QPushButton(text));
        connect(button, &QPushButton::clicked, this, on_click);
        buttons->addWidget(button);
    };
    add_button("Save Report To File", &ErrorReporter::save_report);
    add_button("Send Report As Email", &ErrorReporter::send_report);
    buttons->addStretch();
    add_button("Close", [this] { close(); });
    add_button("Close and Exit Quorb Viewer", [this] {
        quit_program_ = true;
        close();
    });

    auto *layout = new QVBoxLayout(this);
    layout->addWidget(title);
    layout->addWidget(description);
    layout->addWidget(browser, 1);
    layout->addWidget(show_again_);
    layout->addLayout(buttons);
}

void ErrorReporter::send_report() {
    if (!QDesktopServices::openUrl(QUrl::fromEncoded(mail_link_.toLatin1())))
        QMessageBox::critical(this, "Send Report As Email",
                              "Could not open your email program. The report may be too long for it.\n\n"
                              "Please use \"Save Report To File\" and email the file.");
}

void ErrorReporter::save_report() {
    save_with_stamp(this, "Save Report To File", "quorbv_error_report_%1.txt", report_.toUtf8(),
                    "Could not save report to file:", QIODevice::Text);
}

void ErrorReporter::closeEvent(QCloseEvent *event) {
    event->accept();
    QCoreApplication::exit((show_again_->isChecked() ? 1 : 0) + (quit_program_ ? 2 : 0));
}

int show_error_report(int argc, char **argv) {
    QApplication application(argc, argv);
    if (get_use_fusion_gui_style())
        QApplication::setStyle("fusion");
    application.setQuitOnLastWindowClosed(false); // that would set the exit code to 0
    new WindowFilter(&application);
    install_clipboard_converter();
    QFile input;
    input.open(stdin, QIODevice::ReadOnly);
    ErrorReporter window(QString::fromUtf8(input.readAll()));
    window.show();
    return application.exec();
}
