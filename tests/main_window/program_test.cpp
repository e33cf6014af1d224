#include <csignal>

#include <QProcess>

#include "core/host_infos.h"
#include "core/settings.h"
#include "tests/main_window/window_fixture.h"
#include "tests/support/secret_service.h"

namespace {

QByteArray read_file(const QString &path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

class Display : public QProcess {
public:
    Display() {
        start("Xvfb", {"-displayfd", "1", "-nolisten", "tcp"});
        EXPECT_TRUE(waitForReadyRead());
        name = ":" + readAllStandardOutput().trimmed();
    }
    ~Display() override {
        kill();
        waitForFinished();
    }

    QString name;
};

// A process of the viewer, with the settings of this test.
class Viewer : public QProcess {
public:
    explicit Viewer(const QString &platform, const QString &display = {},
                    const QString &bus = qEnvironmentVariable("DBUS_SESSION_BUS_ADDRESS"),
                    const QStringList &arguments = {"--no-error-reporter"}) {
        set_auto_search_for_updates(false);
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_QPA_PLATFORM", platform);
        environment.insert("DISPLAY", display);
        environment.insert("DBUS_SESSION_BUS_ADDRESS", bus);
        setProcessEnvironment(environment);
        setProcessChannelMode(ForwardedErrorChannel);
        start(VIEWER_PROGRAM, arguments);
        EXPECT_SOON(handles(SIGTERM));
    }
    ~Viewer() override {
        kill();
        waitForFinished();
    }

    void send_signal(int signal) { ::kill(pid_t(processId()), signal); }

private:
    bool handles(int signal) {
        const QByteArray text = read_file(QString("/proc/%1/status").arg(processId())), field = "SigCgt:\t";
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
    Display display;
    const SecretService secrets;
    settings().write({{"Connection", "HostInfo0", "bench|4223|1|1|left by an older version"},
                      {"Connection", "HostInfo1", "board|4223|1|1|left as well"}});
    Viewer viewer("xcb", display.name, secrets.bus_address);
    display.kill();
    expect_saved_hosts_and_status(viewer, 1);
    EXPECT_EQ(settings().read("Connection", "HostInfo0"), "bench|4223|1|1|") << "the secret service has it";
    EXPECT_EQ(settings().read("Connection", "HostInfo1"), "board|4223|1|1|");
}

TEST(Program, SaysWhyItCannotUseTheDisplay) {
    QProcess viewer;
    viewer.start("env", {"DISPLAY=:none", "QT_QPA_PLATFORM=xcb", VIEWER_PROGRAM, "--no-error-reporter"});
    EXPECT_TRUE(viewer.waitForFinished());
    EXPECT_TRUE(viewer.readAllStandardError().contains("could not connect to display :none"));
}

// The viewer sets variables for its own application object. The window of a crash report stands for all programs that
// it starts.
TEST_F(WindowTest, StartedProgramsInheritNoSettingsOfQt) {
    const Display display;
    Viewer viewer("", display.name, "", {"--test-of-inheritance"});
    viewer.send_signal(SIGSEGV);
    QByteArray environment;
    const auto find_window = [&] {
        for (const QString &process : QDir("/proc").entryList({"[1-9]*"}, QDir::Dirs)) {
            const auto arguments = read_file("/proc/" + process + "/cmdline").split('\0');
            if (!arguments.contains("--error-report") || !arguments.contains("--test-of-inheritance"))
                continue;
            environment = read_file("/proc/" + process + "/environ");
            return ::kill(process.toInt(), SIGKILL) == 0;
        }
        return false;
    };
    ASSERT_TRUE(soon(find_window));
    EXPECT_TRUE(environment.contains("DISPLAY=" + display.name.toUtf8()));
    EXPECT_FALSE(environment.contains("QT_QPA_PLATFORM=xcb"));
    EXPECT_FALSE(environment.contains("QT_FONT_DPI"));
}
