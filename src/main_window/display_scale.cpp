#include "main_window/display_scale.h"

#include <algorithm>
#include <cmath>

#include <QGuiApplication>
#include <QLibrary>

template <class Result, class... Arguments> static Result call_x11(const char *name, Arguments... arguments) {
    const auto function = reinterpret_cast<Result (*)(Arguments...)>(QLibrary::resolve("X11", 6, name));
    return function ? function(arguments...) : Result();
}

// Returns true if an X display has about 96 dpi, and neither an X resource nor a settings daemon sets another text
// size. X rounds the size of the display to millimetres, from which Qt would compute a scale such as 1.001, and thin
// lines would get lost between the pixels.
static bool has_usual_size() {
    if (!qEnvironmentVariableIsSet("DISPLAY") || qgetenv("QT_QPA_PLATFORM").startsWith("wayland"))
        return false;
    const char *const usual_display = nullptr;
    void *display = call_x11<void *>("XOpenDisplay", usual_display);
    if (!display)
        return false;
    const int width = call_x11<int>("XDisplayWidth", display, 0),
              width_mm = call_x11<int>("XDisplayWidthMM", display, 0);
    const auto settings = call_x11<unsigned long>("XInternAtom", display, "_XSETTINGS_S0", 0);
    const bool is_chosen = call_x11<const char *>("XGetDefault", display, "Xft", "dpi") ||
                           call_x11<unsigned long>("XGetSelectionOwner", display, settings);
    call_x11<int>("XCloseDisplay", display);
    return !is_chosen && std::abs(width * 25.4 / std::max(width_mm, 1) - 96) < 12;
}

// On Wayland, Qt 5 exits at once when the display is lost (even while a device is being flashed), screen readers don't
// work, and GNOME's file dialogs disappear behind the windows. Wayland desktops support X11, too.
static void prefer_x11() {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM") && qEnvironmentVariableIsSet("DISPLAY"))
        qputenv("QT_QPA_PLATFORM", "xcb;wayland");
}

void follow_display_scale() {
    prefer_x11();
    QGuiApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    QGuiApplication::setAttribute(Qt::AA_UseHighDpiPixmaps);
    QGuiApplication::setHighDpiScaleFactorRoundingPolicy(Qt::HighDpiScaleFactorRoundingPolicy::PassThrough);
    if (!qEnvironmentVariableIsSet("QT_FONT_DPI") && has_usual_size())
        qputenv("QT_FONT_DPI", "96");
}
