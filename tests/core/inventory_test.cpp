#include "core/inventory.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QSignalSpy>

using testing::ElementsAre;

namespace {

std::shared_ptr<DeviceInfo> device(int identifier, const QString &position, const QString &uid, const QString &name) {
    auto info = make_device_info(identifier, position);
    info->uid = uid;
    info->name = name;
    return info;
}

struct Notices : QSignalSpy {
    explicit Notices(Inventory &inventory) : QSignalSpy(&inventory, &Inventory::info_changed) {}
    QStringList take() {
        QStringList uids;
        while (!isEmpty())
            uids.append(takeFirst().first().toString());
        return uids;
    }
};

} // namespace

TEST(DeviceInfo, KindFollowsFromIdentifierAndPosition) {
    struct {
        int identifier;
        const char *position;
        AbstractInfo::Kind kind;
        const char *ports;
        bool like_quorblet, extensions;
    } const CASES[] = {{13, "0", AbstractInfo::Kind::quorb, "abcd", false, true},
                       {17, "0", AbstractInfo::Kind::quorb, "", false, true},
                       {111, "i", AbstractInfo::Kind::quorb, "abcdefgh", true, false},
                       {112, "i", AbstractInfo::Kind::quorb, "abcd", true, false},
                       {2122, "a", AbstractInfo::Kind::quorblet, "z", true, false},
                       {2050, "0", AbstractInfo::Kind::kvx, "", true, false},
                       {9999, "3", AbstractInfo::Kind::quorb, "ab", false, false},
                       {9999, "c", AbstractInfo::Kind::quorblet, "", true, false}};
    for (const auto &c : CASES) {
        const auto info = make_device_info(c.identifier, c.position);
        EXPECT_EQ(info->kind, c.kind) << c.identifier;
        EXPECT_EQ(info->quorblet_ports, c.ports) << c.identifier;
        EXPECT_EQ(info->flashable_like_quorblet, c.like_quorblet) << c.identifier;
        EXPECT_EQ(info->can_have_extension, c.extensions) << c.identifier;
    }
}

TEST(DeviceInfo, TwoModulesCanShareAPort) {
    const auto board = device(13, "0", "B", "Master"), first = device(21, "a", "1", "one"),
               second = device(22, "a", "2", "two");
    EXPECT_FALSE(board->connections_add_item({"a", first}));
    EXPECT_TRUE(board->connections_add_item({"a", second}));
    EXPECT_THAT(board->connections_get("a"), ElementsAre(first, second));
    board->connections_remove_item({"b", first});
    board->connections_remove_value(first);
    EXPECT_THAT(board->connections_values(), ElementsAre(second));
}

TEST(Inventory, AnnouncesOnlyChanges) {
    Inventory inventory;
    const auto board = device(13, "0", "B", "Master");
    inventory.add_info(board);
    inventory.sync();
    Notices notices(inventory);

    board->name = "Master";
    inventory.sync();
    EXPECT_THAT(notices.take(), ElementsAre());

    board->name = "Master 2.1";
    inventory.sync();
    EXPECT_THAT(notices.take(), ElementsAre("B"));

    board->extensions[1] = std::make_shared<ExtensionInfo>();
    inventory.sync();
    EXPECT_THAT(notices.take(), ElementsAre("B"));
    board->extensions[1]->firmware_version_installed = Version{2, 0, 1};
    inventory.sync();
    EXPECT_THAT(notices.take(), ElementsAre("B"));
}

TEST(Inventory, RemovingABoardLeavesItsModules) {
    Inventory inventory;
    const auto board = device(13, "0", "B", "Master"), module = device(21, "a", "M", "Module");
    inventory.add_info(module);
    inventory.add_info(board);
    board->connections_add_item({"a", module});
    module->reverse_connection = board;

    inventory.remove_info("B");
    EXPECT_TRUE(module->reverse_connection.expired());
    EXPECT_THAT(inventory.get_device_infos(), ElementsAre(module));

    inventory.remove_info("M");
    EXPECT_EQ(inventory.get_infos().size(), 2u) << "the viewer and the daemon stay";
}

TEST(Inventory, LatestVersionsReachEveryRecord) {
    Inventory inventory;
    const auto master = device(13, "0", "B", "Master"), hat = device(111, "i", "H", "HAT"),
               module = device(21, "a", "M", "Module"), kvx = device(2050, "a", "K", "KVX");
    const auto oxa = std::dynamic_pointer_cast<QuorbOXAInfo>(device(17, "0", "O", "OXA"));
    const auto c = std::make_shared<BindingsInfo>("c");
    oxa->bindings_infos = std::vector{c};
    master->extensions[0] = std::make_shared<ExtensionInfo>();
    master->extensions[0]->url_part = "wifi_v2";
    for (const auto &info : {master, hat, module, kvx, std::static_pointer_cast<DeviceInfo>(oxa)}) {
        if (info != oxa)
            info->url_part = "x";
        inventory.add_info(info);
    }
    inventory.sync();
    Notices notices(inventory);

    const auto table = [](const QString &url_part, int major) {
        return LatestFirmwares::Table{{url_part, {.name = "", .firmware_version_latest = {major, 0, 0}}}};
    };
    inventory.update_latest_fws({.tool_infos = table("quorbv", 1),
                                 .firmware_infos = table("x", 2),
                                 .plugin_infos = table("x", 3),
                                 .extension_firmware_infos = table("wifi_v2", 4),
                                 .oxa_image_infos = table("full", 5),
                                 .bindings_infos = table("c", 6)});
    const auto latest = [](const AbstractInfo &info) { return info.firmware_version_latest->major; };
    EXPECT_EQ(latest(*inventory.get_info(Inventory::UID_QUORBV)), 1);
    EXPECT_EQ(latest(*master), 2);
    EXPECT_EQ(latest(*hat), 3);
    EXPECT_EQ(latest(*module), 3);
    EXPECT_EQ(latest(*kvx), 0);
    EXPECT_EQ(latest(*master->extensions[0]), 4);
    EXPECT_EQ(latest(*oxa), 5);
    EXPECT_EQ(latest(*oxa->quorbv_info.get()), 1);
    EXPECT_EQ(latest(*c), 6);
    EXPECT_THAT(notices.take(), testing::UnorderedElementsAre("B", "H", "M", "O"));

    inventory.reset_latest_fws();
    EXPECT_EQ(latest(*module), 0);
}

TEST(Inventory, WalksFromTheBoardsDown) {
    Inventory inventory;
    const auto b = device(14, "0", "B", "b"), a = device(14, "1", "A", "a"), m = device(21, "a", "M", "m");
    for (const auto &info : {m, b, a})
        inventory.add_info(info);
    b->connections_add_item({"a", m});
    m->reverse_connection = b;

    QStringList rows;
    inventory.walk_devices(QString(), [&](const auto &info, const QString &parent) {
        rows.append(parent + "/" + info->name);
        return rows.last();
    });
    EXPECT_THAT(rows, ElementsAre("/a", "/b", "/b/m"));
}

TEST(Version, Texts) {
    EXPECT_EQ(get_version_string({0, 0, 0}, "Querying..."), "Querying...");
    EXPECT_EQ(get_version_string({0, 0, 0}), "0.0.0");
    EXPECT_EQ(get_version_string({1, 14, 2}, {}, true), "1.14");
    EXPECT_LT((Version{2, 9, 9}), (Version{2, 10, 0}));
}
