#include "plugin_system/main_window_services.h"

static MainWindowServices *main_window = nullptr;

MainWindowServices *get_main_window() {
    return main_window;
}

void set_main_window(MainWindowServices *services) {
    main_window = services;
}
