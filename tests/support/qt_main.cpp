#include <gtest/gtest.h>

#include <QApplication>

int main(int argc, char **argv) {
    testing::InitGoogleTest(&argc, argv);
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
    if (!qEnvironmentVariableIsSet("LC_ALL")) // set by a test for its child process
        qputenv("LC_ALL", "C.UTF-8");         // the tests expect English messages and decimal points
    QApplication application(argc, argv);
    return RUN_ALL_TESTS();
}
