#include "core/credential_store.h"

#include <csignal>

#include "tests/support/secret_service.h"

namespace {

class CredentialStoreTest : public testing::Test {
protected:
    // Shared by all tests, because a process stays connected to its first bus.
    static void SetUpTestSuite() {
        service = std::make_unique<SecretService>();
        qputenv("DBUS_SESSION_BUS_ADDRESS", service->bus_address.toUtf8());
    }
    static void TearDownTestSuite() {
        std::signal(SIGTERM, SIG_IGN); // sent to the process when its bus ends
        service.reset();
    }

    static inline std::unique_ptr<SecretService> service;
    CredentialStore &store = credentials();
};

} // namespace

TEST_F(CredentialStoreTest, KeepsOneSecretForEachHostAndPort) {
    ASSERT_TRUE(store.write("bench", 4223, "ünter|drei;"));
    ASSERT_TRUE(store.write("bench", 4224, "other"));
    EXPECT_EQ(store.read("bench", 4223), "ünter|drei;");
    store.remove("bench", 4223);
    EXPECT_EQ(store.read("bench", 4223), std::nullopt);
    EXPECT_EQ(store.read("bench", 4224), "other");
}

TEST_F(CredentialStoreTest, ASecretThatCouldNotBeReadIsNotErased) {
    ASSERT_TRUE(store.write("locked", 4223, "sesame"));
    service->lock();
    EXPECT_EQ(store.read("locked", 4223), std::nullopt);
    service->unlock();
    EXPECT_TRUE(store.write("locked", 4223, ""));
    EXPECT_EQ(store.read("locked", 4223), "sesame");
}

TEST_F(CredentialStoreTest, UnchangedSecretsNeedNoUnlockedKeyring) {
    ASSERT_TRUE(store.write("same", 4223, "sesame"));
    ASSERT_EQ(store.read("same", 4223), "sesame");
    service->lock();
    EXPECT_TRUE(store.write("same", 4223, "sesame"));
    EXPECT_FALSE(store.write("same", 4223, "another"));
    service->unlock();
    EXPECT_EQ(store.read("same", 4223), "sesame");
}
