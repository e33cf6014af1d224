#include <benchmark/benchmark.h>

#include <QApplication>
#include <QTemporaryDir>

#include "core/settings.h"

int main(int argc, char **argv) {
    // Don't use the settings and the keyring of the current user, and don't search for updates.
    const QTemporaryDir settings;
    qputenv("XDG_CONFIG_HOME", settings.path().toUtf8());
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent");
    set_auto_search_for_updates(false);

    if (!qEnvironmentVariableIsSet("DISPLAY") && !qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    QApplication application(argc, argv);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
