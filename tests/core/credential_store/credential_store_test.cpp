#include "core/credential_store.h"

#include <csignal>

#include <gtest/gtest.h>

#include <QDBusConnection>
#include <QDBusConnectionInterface>
#include <QProcess>
#include <QTemporaryDir>

#include "support/soon.h"

namespace {

// A secret service of its own, unlocked and empty.
class CredentialStoreTest : public testing::Test {
protected:
    void SetUp() override {
        ASSERT_TRUE(directory.isValid());
        qputenv("XDG_DATA_HOME", directory.path().toUtf8());
        qputenv("XDG_RUNTIME_DIR", directory.path().toUtf8());
        bus.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        ASSERT_TRUE(bus.waitForReadyRead());
        qputenv("DBUS_SESSION_BUS_ADDRESS", bus.readLine().trimmed());
        service.start("gnome-keyring-daemon", {"--foreground", "--unlock", "--components=secrets"});
        service.write("password");
        service.closeWriteChannel();
        const auto *names = QDBusConnection::sessionBus().interface();
        ASSERT_TRUE(soon([&] { return names->isServiceRegistered("org.freedesktop.secrets").value(); }));
    }
    void TearDown() override {
        std::signal(SIGTERM, SIG_IGN); // which a program gets when its bus ends
        for (QProcess *process : {&service, &bus}) {
            process->kill();
            process->waitForFinished();
        }
    }

    QTemporaryDir directory;
    QProcess bus, service;
};

} // namespace

TEST_F(CredentialStoreTest, KeepsOneSecretForEachHostAndPort) {
    CredentialStore &store = credentials();
    ASSERT_TRUE(store.write("bench", 4223, "ünter|drei;"));
    ASSERT_TRUE(store.write("bench", 4224, "other"));
    EXPECT_EQ(store.read("bench", 4223), "ünter|drei;");
    store.remove("bench", 4223);
    EXPECT_EQ(store.read("bench", 4223), std::nullopt);
    EXPECT_EQ(store.read("bench", 4224), "other");
}
