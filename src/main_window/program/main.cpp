#include <cstdio>
#include <cstdlib>
#include <optional>
#include <vector>

#include <QSplashScreen>

#include "bindings/ip_connection.h"
#include "core/exception_reporter.h"
#include "core/file_writing.h"
#include "core/log.h"
#include "core/settings.h"
#include "core/version.h"
#include "main_window/error_reporter_window.h"
#include "main_window/main_window.h"
#include "main_window/quorb_viewer.h"
#include "widgets/mac_clipboard.h"
#include "widgets/utilities.h"

namespace {

// All of it has to be known before there is an application object.
void choose_attributes() {
    // Pictures, dials and distances grow with the texts, also by a half or a quarter.
    QApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
    QApplication::setAttribute(Qt::AA_DisableWindowContextHelpButton); // a "?" that has nothing to say
    QApplication::setAttribute(Qt::AA_ForceRasterWidgets);             // the 3D views load OpenGL when there are any
}

int run(int &argc, char **argv) {
    QuorbViewer application(argc, argv);
    install_clipboard_converter();

    QSplashScreen splash(load_pixmap("splash.png"), Qt::WindowStaysOnTopHint);
    splash.showMessage("Starting Quorb Viewer " + get_quorbv_full_version(), Qt::AlignHCenter | Qt::AlignBottom,
                       Qt::white);
    splash.show();
    QApplication::processEvents();

    MainWindow window;
    window.show();
    splash.finish(&window);
    // Whoever ends the program while the splash screen waits for the window ends it before it runs.
    return window.isVisible() ? QApplication::exec() : 0;
}

int start(int argc, char **argv) {
    install_log();
    survive_write_errors();

    std::vector<char *> arguments(argv, argv + argc);
    char style[] = "-style", fusion[] = "fusion";
    if (get_use_fusion_gui_style())
        arguments.insert(arguments.end(), {style, fusion});
    const QStringList texts(arguments.begin() + 1, arguments.end());
    argc = int(arguments.size());
    arguments.push_back(nullptr);

    choose_attributes();
    if (texts.contains("--error-report"))
        return show_error_report(argc, arguments.data());

    std::optional<ExceptionReporter> reporter;
    if (!texts.contains("--no-error-reporter"))
        reporter.emplace(texts);
    IPConnection::set_exception_hook(report_current_exception);
    try {
        return run(argc, arguments.data());
    } catch (...) {
        if (!reporter)
            throw;
        reporter->show_fatal(Failure::current());
        return 1;
    }
}

} // namespace

int main(int argc, char **argv) {
    const int status = start(argc, argv);
    // Nothing can end a thread of Qt that still looks up a name or connects to a server. The end of main() would
    // destroy what it uses.
    std::fflush(nullptr);
    std::_Exit(status);
}
