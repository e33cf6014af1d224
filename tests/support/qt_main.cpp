#include <sys/stat.h>

#include <gtest/gtest.h>

#include <QApplication>

// Lets a test fail if Qt warns about a layout, a connection or a thread, e.g. because a null widget was added.
static void check_message(QtMsgType, const QMessageLogContext &, const QString &message) {
    const auto is_about = [&](const char *topic) { return message.contains(topic, Qt::CaseInsensitive); };
    if (message.startsWith('Q') && (is_about("layout") || is_about("QObject") || is_about("thread")))
        ADD_FAILURE() << message.toStdString();
    else
        std::fputs(qUtf8Printable(message + '\n'), stderr);
}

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
    qInstallMessageHandler(check_message);
    const int result = RUN_ALL_TESTS();
    qInstallMessageHandler(nullptr); // Qt may warn after GoogleTest has been destroyed
    return result;
}
