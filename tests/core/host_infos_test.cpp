#include "core/host_infos.h"

#include <functional>
#include <map>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>

#include "tests/support/file_size_limit.h"

namespace {

class Secrets final : public CredentialStore {
public:
    std::optional<QString> read(const QString &host, int port) override {
        ++questions;
        const auto secret = kept.find({host, port});
        return secret == kept.end() ? std::nullopt : std::optional(secret->second);
    }
    bool write(const QString &host, int port, const QString &secret) override {
        ++questions;
        before_write();
        if (available)
            kept[{host, port}] = secret;
        return available;
    }
    void remove(const QString &host, int port) override {
        ++questions;
        kept.erase({host, port});
    }

    std::map<std::pair<QString, int>, QString> kept;
    std::function<void()> before_write = [] {};
    bool available = true;
    int questions = 0;
};

class HostInfos : public testing::Test {
protected:
    std::vector<HostInfo> read(const QByteArray &content) {
        QFile out(path);
        out.open(QIODevice::WriteOnly);
        out.write(content);
        out.close();
        return get_host_infos(HOST_INFO_COUNT, file, secrets);
    }
    QByteArray content() const {
        QFile in(path);
        in.open(QIODevice::ReadOnly);
        return in.readAll();
    }

    QTemporaryDir directory;
    const QString path = directory.path() + "/deep/quorbv.conf";
    IniFile file{path};
    Secrets secrets;

    void SetUp() override { QDir(directory.path()).mkdir("deep"); }
};

} // namespace

TEST_F(HostInfos, NothingStoredGivesThisComputer) {
    EXPECT_EQ(get_host_infos(HOST_INFO_COUNT, file, secrets), std::vector<HostInfo>{HostInfo{}});
    EXPECT_EQ(HostInfo{}.host, "localhost");
    EXPECT_EQ(HostInfo{}.port, 4223);
}

TEST_F(HostInfos, ReadsEntriesOfOlderVersionsAndSkipsBrokenOnes) {
    secrets.kept[{"bench", 4223}] = "from the store";
    const auto infos = read("[Connection]\n"
                            "hostinfo0=old|4224|1|1|a|b;c,d%e\n"
                            "HostInfo1 = no port|x|0|0|\n"
                            "HostInfo2 = too short|4223|0|0\n"
                            "HostInfo3 = forgotten|4223|1|0|left over\n"
                            "HostInfo4 = bench|4223|1|1|older\n"
                            "HostInfoCount = many\n");
    EXPECT_EQ(infos, (std::vector<HostInfo>{{"old", 4224, true, "a|b;c,d%e", true},
                                            {"forgotten", 4223, true, "", false},
                                            {"bench", 4223, true, "from the store", true}}));
}

TEST_F(HostInfos, CountLimitsReading) {
    QByteArray entries = "[Connection]\n";
    for (int i = 0; i < 12; ++i)
        entries += QString("HostInfo%1 = host%1|4223|0|0|\n").arg(i).toUtf8();
    for (const auto &[count, expected] : {std::pair("-1", 10), {"25", 10}, {"x", 10}, {"3", 3}})
        EXPECT_EQ(read(entries + "HostInfoCount = " + count + "\n").size(), size_t(expected)) << count;
}

TEST_F(HostInfos, MigratesTheHistoryOfOldVersions) {
    const QByteArray history = "[Connection]\nHost = first\nPort = 1\nHostHistory0 = second\nHostHistory2 = third\n"
                               "HostInfo0 = broken\n[Authentication]\nUseAuthentication = True\nSecret = s\n";
    EXPECT_EQ(read(history),
              (std::vector<HostInfo>{
                  {"first", 1, true, "s", false}, {"second", 1, true, "", false}, {"third", 1, true, "", false}}));
    EXPECT_EQ(read(history + "RememberSecret = true\n")[1], (HostInfo{"second", 1, true, "s", true}));
}

TEST_F(HostInfos, SavesForThisAndForOlderVersionsWithoutSecrets) {
    read("# mine\n[Other]\nkey: value\n\n[Connection]\nhostinfo0 = c|4223|1|1|hunter2\n[Authentication]\nSecret = "
         "hunter2\n");
    secrets.kept[{"c", 4223}] = "no longer wanted";
    set_host_infos({{"a", 4223, true, "hunter2", true}, {"b", 5, false, "x", false}, {"c", 4223, true, "y", false}},
                   file, secrets);

    EXPECT_EQ(secrets.kept, (decltype(secrets.kept){{{"a", 4223}, "hunter2"}}));
    EXPECT_EQ(content().toStdString(),
              "# mine\n[Other]\nkey: value\n\n"
              "[Connection]\nHostInfo0 = a|4223|1|1|\nHostInfo1 = b|5|0|0|\nHostInfo2 = c|4223|1|0|\n"
              "HostInfoCount = 3\nHost = a\nPort = 4223\nHostHistory0 = b\nHostHistory1 = c\n"
              "[Authentication]\nSecret = \nUseAuthentication = True\nRememberSecret = True\n");
}

TEST_F(HostInfos, SecretsAreNotWrittenInClearTextIfTheKeyringFails) {
    secrets.available = false;
    set_host_infos({{"a", 4223, true, "hunter2", true}}, file, secrets);
    EXPECT_FALSE(content().contains("hunter2"));
}

TEST_F(HostInfos, ASecretOfAnOlderVersionStaysUntilTheStoreHasIt) {
    for (const char *settings : {"[Connection]\nHostInfo0 = a|4223|1|1|hun|ter2\n",
                                 "[Connection]\nHost = a\n[Authentication]\nSecret = hun|ter2\n"
                                 "UseAuthentication = True\nRememberSecret = True\n"}) {
        secrets = {};
        secrets.available = false;
        auto infos = read(settings);
        infos.insert(infos.begin(), HostInfo{"b", 4223, true, "new", true});
        set_host_infos(infos, file, secrets);
        infos = get_host_infos(HOST_INFO_COUNT, file, secrets);
        EXPECT_EQ(infos[0].secret, "");
        EXPECT_EQ(infos[1].secret, "hun|ter2");

        secrets.available = true;
        set_host_infos(infos, file, secrets);
        EXPECT_EQ(secrets.kept.at({"a", 4223}), "hun|ter2");
        EXPECT_FALSE(content().contains("ter2"));
    }
}

TEST_F(HostInfos, TheMoreRecentEntryForOneHostDecidesAboutItsSecret) {
    set_host_infos({{"a", 4223, true, "new", true}, {"a", 4223, true, "", false}}, file, secrets);
    EXPECT_EQ(secrets.kept.at({"a", 4223}), "new");
}

TEST_F(HostInfos, TheKeyringIsNotAccessedWithoutSecrets) {
    for (int i = 0; i < 2; ++i) {
        set_host_infos({{"a", 4223, true, "x", false}, {"b"}}, file, secrets);
        get_host_infos(HOST_INFO_COUNT, file, secrets);
    }
    EXPECT_EQ(secrets.questions, 0);
}

TEST_F(HostInfos, TheSecretOfAForgottenHostIsRemoved) {
    set_host_infos({{"a", 4223, true, "x", true}, {"b", 4223, true, "y", true}}, file, secrets);
    set_host_infos({{"b", 4223, true, "y", true}}, file, secrets);
    EXPECT_EQ(secrets.kept, (decltype(secrets.kept){{{"b", 4223}, "y"}}));
}

// If the program is killed while it saves, either all old or all new hosts are stored.
TEST_F(HostInfos, AreSavedInOneWrite) {
    struct CountingStore final : SettingsStore {
        std::optional<QString> read(const QString &, const QString &) const override { return {}; }
        bool write(const std::vector<Entry> &) override { return ++writes; }
        int writes = 0;
    } store;
    set_host_infos({{"a"}, {"b"}, {"c"}}, store, secrets);
    EXPECT_EQ(store.writes, 1);
}

TEST_F(HostInfos, AreSavedBeforeTheKeyringIsAccessed) {
    secrets.before_write = [this] { EXPECT_TRUE(content().contains("HostInfo0 = a|")); };
    set_host_infos({{"a", 4223, true, "hunter2", true}}, file, secrets);
    EXPECT_EQ(secrets.questions, 1);
}

TEST_F(HostInfos, SurviveAFullDisk) {
    const std::vector<HostInfo> before{{"a"}, {"b"}};
    set_host_infos(before, file, secrets);
    {
        const FileSizeLimit limit(100);
        set_host_infos({{"b"}, {"a"}}, file, secrets);
    }
    EXPECT_EQ(get_host_infos(HOST_INFO_COUNT, file, secrets), before);
}

TEST(Settings, AreInTheUsersConfigurationDirectory) {
    const QTemporaryDir directory;
    const QByteArray home = qgetenv("HOME"), config = qgetenv("XDG_CONFIG_HOME");
    qputenv("HOME", directory.path().toUtf8());
    qputenv("XDG_CONFIG_HOME", "");
    EXPECT_TRUE(system_settings()->write({{"GUI", "UseFusionGUIStyle", "true"}}));
    EXPECT_TRUE(QFile::exists(directory.path() + "/.config/Quenlo/quorbv.conf"));
    qputenv("HOME", home);
    qputenv("XDG_CONFIG_HOME", config);
}
