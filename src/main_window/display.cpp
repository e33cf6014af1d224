#include "main_window/display.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include <QGuiApplication>
#include <QLibrary>

static std::vector<const char *> defaults; // variables that set_default() has set

// Sets an environment variable for the application object, unless the user has set it.
static void set_default(const char *variable, const char *value) {
    if (!qEnvironmentVariableIsEmpty(variable))
        return;
    qputenv(variable, value);
    defaults.push_back(variable);
}

template <class Result, class... Arguments> static Result call_x11(const char *name, Arguments... arguments) {
    const auto function = reinterpret_cast<Result (*)(Arguments...)>(QLibrary::resolve("X11", 6, name));
    return function ? function(arguments...) : Result();
}

// Returns true if an X display has about 96 dpi, and neither an X resource nor a settings daemon sets another text
// size. X rounds the size of the display to millimetres, from which Qt would compute a scale such as 1.001, and thin
// lines would get lost between the pixels.
static bool has_usual_size(void *display) {
    const int width = call_x11<int>("XDisplayWidth", display, 0),
              width_mm = call_x11<int>("XDisplayWidthMM", display, 0);
    const auto settings = call_x11<unsigned long>("XInternAtom", display, "_XSETTINGS_S0", 0);
    const bool is_chosen = call_x11<const char *>("XGetDefault", display, "Xft", "dpi") ||
                           call_x11<unsigned long>("XGetSelectionOwner", display, settings);
    return !is_chosen && std::abs(width * 25.4 / std::max(width_mm, 1) - 96) < 12;
}

// On Wayland, Qt 5 exits at once when the display is lost (even while a device is being flashed), screen readers don't
// work, and GNOME's file dialogs disappear behind the windows. Wayland desktops support X11, too.
static void prefer_x11() {
#ifdef Q_OS_LINUX // macOS and Windows may set DISPLAY, too, but Qt has no such plugins there and would abort
    if (qEnvironmentVariableIsEmpty("DISPLAY"))
        return;
    set_default("QT_QPA_PLATFORM", "xcb;wayland");
    if (qgetenv("QT_QPA_PLATFORM").startsWith("xcb"))
        set_default("GDK_BACKEND", "x11,wayland"); // for GTK, which Qt loads on GNOME, and which exits in the same way
#endif
}

void set_up_display() {
    prefer_x11();
    QGuiApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QGuiApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);

    const char *const usual_display = nullptr;
    static void *const display = call_x11<void *>("XOpenDisplay", usual_display);
    if (display && has_usual_size(display))
        set_default("QT_FONT_DPI", "96");

    // Runs when the application object has read the variables and connected to the display.
    qAddPreRoutine([] {
        // Programs that the viewer starts, such as a browser, must not inherit them.
        std::ranges::for_each(defaults, qunsetenv);
        // Not closed earlier, because an X server restarts when its only client disconnects.
        if (display)
            call_x11<int>("XCloseDisplay", display);
    });
}
