#include <csignal>

#include <QProcess>

#include "core/host_infos.h"
#include "core/settings.h"
#include "tests/main_window/window_fixture.h"
#include "tests/support/secret_service.h"

namespace {

// A process of the viewer, with the settings of this test.
class Viewer : public QProcess {
public:
    explicit Viewer(const QString &platform, const QString &display = {},
                    const QString &bus = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS")) {
        set_auto_search_for_updates(false);
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", platform);
        environment.insert("DISPLAY", display);
        environment.insert("DBUS_SESSION_BUS_ADDRESS", bus);
        setProcessEnvironment(environment);
        setProcessChannelMode(ForwardedErrorChannel);
        start(VIEWER_PROGRAM, {"--no-error-reporter"});
        EXPECT_SOON(handles(SIGTERM));
    }
    ~Viewer() override {
        kill();
        waitForFinished();
    }

    void send_signal(int signal) { ::kill(pid_t(processId()), signal); }

private:
    bool handles(int signal) {
        QFile status(QString("/proc/%1/status").arg(processId()));
        status.open(QIODevice::ReadOnly);
        const QByteArray text = status.readAll(), field = "SigCgt:\t";
        return text.mid(text.indexOf(field) + field.size(), 16).toULongLong(nullptr, 16) & 1ull << (signal - 1);
    }
};

void expect_saved_hosts_and_status(QProcess &viewer, int status) {
    ASSERT_TRUE(viewer.waitForFinished());
    EXPECT_EQ(viewer.exitStatus(), QProcess::NormalExit);
    EXPECT_EQ(viewer.exitCode(), status);
    EXPECT_TRUE(settings().read("Connection", "HostInfoCount"));
}

} // namespace

TEST_F(WindowTest, ASignalEndsTheProgramProperly) {
    for (const int signal : {SIGINT, SIGTERM, SIGHUP}) {
        QDir(qEnvironmentVariable("XDG_CONFIG_HOME") + "/Quenlo").removeRecursively();
        Viewer viewer("offscreen");
        viewer.send_signal(signal);
        expect_saved_hosts_and_status(viewer, 0);
        const char *name = signal == SIGHUP ? "SIGHUP" : "SIGINT or SIGTERM";
        EXPECT_TRUE(viewer.readAllStandardOutput().endsWith(QByteArray("Received ") + name + ", shutting down.\n"));
    }
}

// At a log-out, this is often the first thing that the program notices.
TEST_F(WindowTest, TheLossOfTheDisplayEndsTheProgramProperly) {
    QProcess display;
    display.start("Xvfb", {"-displayfd", "1", "-nolisten", "tcp"});
    ASSERT_TRUE(display.waitForReadyRead());
    const SecretService secrets;
    settings().write({{"Connection", "HostInfo0", "bench|4223|1|1|left by an older version"},
                      {"Connection", "HostInfo1", "board|4223|1|1|left as well"}});
    Viewer viewer("xcb", ":" + display.readAllStandardOutput().trimmed(), secrets.bus_address);
    display.kill();
    expect_saved_hosts_and_status(viewer, 1);
    EXPECT_EQ(settings().read("Connection", "HostInfo0"), "bench|4223|1|1|") << "the secret service has it";
    EXPECT_EQ(settings().read("Connection", "HostInfo1"), "board|4223|1|1|");
    display.waitForFinished();
}
