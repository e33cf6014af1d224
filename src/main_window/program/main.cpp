#include <cstdio>
#include <cstdlib>
#include <optional>

#include <QLibrary>
#include <QPointer>
#include <QSplashScreen>
#include <QTimer>
#include <QWindow>

#include "bindings/ip_connection.h"
#include "core/exception_reporter.h"
#include "core/file_writing.h"
#include "core/log.h"
#include "core/settings.h"
#include "core/version.h"
#include "main_window/display.h"
#include "main_window/error_reporter_window.h"
#include "main_window/main_window.h"
#include "main_window/quorb_viewer.h"
#include "main_window/termination_signals.h"
#include "widgets/mac_clipboard.h"
#include "widgets/utilities.h"

namespace {

// Has to be called before the application object is created.
void choose_attributes() {
    set_up_display();
    QApplication::setAttribute(Qt::AA_DisableWindowContextHelpButton); // a "?" without any help behind it
    QApplication::setAttribute(Qt::AA_ForceRasterWidgets);             // only 3D views load OpenGL
}

// Qt's threads can't be interrupted while they look up a name or connect to a server. Returning from main() would
// destroy objects that they use.
[[noreturn]] void end_process(int status) {
    std::fflush(nullptr);
    std::_Exit(status);
}

// Qt and Xlib call exit() when they lose the display, which is often the first sign of a log-out. exit() destroys the
// objects of this thread first, so everything else still works in the destructor.
struct EndWithoutDisplay {
    ~EndWithoutDisplay() {
        MainWindow::drop_typed_number();
        // Anything that uses the display from now on, even to change the cursor, would call exit() again.
        for (QWindow *shown : QGuiApplication::allWindows())
            shown->destroy();
        if (window) {
            window->hide();
            window->shut_down();
        }
        end_process(1);
    }

    const QPointer<MainWindow> window;
};

// The program ends when its window is closed, by a signal, or when it loses the display. All three call shut_down().
void end_properly(MainWindow &window) {
    new TerminationSignals(&window, [&window](const char *signal) {
        window.shut_down();
        std::printf("Received %s, shutting down.\n", signal);
        QApplication::quit();
        // Only runs if a foreign event loop continues: GTK has one when it asks whether to replace a file.
        QTimer::singleShot(0, [] { end_process(0); });
    });

    thread_local const EndWithoutDisplay end{&window};
    // GTK, loaded for GNOME's file dialogs, makes Xlib end the process at once. Restore the default: exit().
    if (QGuiApplication::platformName() == "xcb") {
        if (const auto set_handler = QLibrary::resolve("X11", 6, "XSetIOErrorHandler"))
            reinterpret_cast<void *(*)(void *)>(set_handler)(nullptr);
    }
}

int run(int &argc, char **argv) {
    QuorbViewer application(argc, argv);
    if (get_use_fusion_gui_style())
        QApplication::setStyle("fusion");
    install_clipboard_converter();

    QSplashScreen splash(load_pixmap("splash.png"), Qt::WindowStaysOnTopHint);
    splash.showMessage("Starting Quorb Viewer " + get_quorbv_full_version(), Qt::AlignHCenter | Qt::AlignBottom,
                       Qt::white);
    splash.show();
    QApplication::processEvents();

    MainWindow window;
    end_properly(window);
    window.show();
    splash.finish(&window);
    // If the program was ended while the splash screen waited for the window, the event loop must not start any more.
    return window.isVisible() ? QApplication::exec() : 0;
}

int start(int argc, char **argv) {
    install_log();
    survive_write_errors();

    choose_attributes();
    const QStringList arguments(argv + 1, argv + argc);
    if (arguments.contains("--error-report"))
        return show_error_report(argc, argv);

    std::optional<ExceptionReporter> reporter;
    if (!arguments.contains("--no-error-reporter"))
        reporter.emplace(arguments);
    IPConnection::set_exception_hook(report_current_exception);
    try {
        return run(argc, argv);
    } catch (...) {
        if (!reporter)
            throw;
        reporter->show_fatal(Failure::current());
        return 1;
    }
}

} // namespace

int main(int argc, char **argv) {
    end_process(start(argc, argv));
}
