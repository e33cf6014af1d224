#include <sys/stat.h>

#include <gtest/gtest.h>

#include <QApplication>

int main(int argc, char **argv) {
    testing::InitGoogleTest(&argc, argv);
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    // The tests expect English messages and decimal points, but one sets another locale for its child process.
    if (GTEST_FLAG_GET(internal_run_death_test).empty()) {
        qputenv("LC_ALL", "C.UTF-8");
        qunsetenv("LANGUAGE");
    }
    umask(022); // that of the simulated Linux board, whose files the tests create
    QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
