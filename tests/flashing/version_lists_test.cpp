#include "flashing/version_lists.h"

#include <gtest/gtest.h>

#include "simulator/download_server.h"
#include "tests/flashing/maker_address.h"
#include "tests/support/print_qt.h"

namespace {

QString name_of(const LatestFirmwares::Table &table) {
    return table.empty() ? "nothing" : table.begin()->second.name;
}

int error_of(const VersionListResult &result) {
    return std::holds_alternative<int>(result) ? std::get<int>(result) : 0;
}

} // namespace

TEST(VersionLists, HaveADisplayNameForEachItem) {
    const struct {
        const char *category;
        LatestFirmwares::Table LatestFirmwares::*table;
        std::vector<std::pair<const char *, const char *>> names;
    } categories[] = {
        {"quorbs",
         &LatestFirmwares::firmware_infos,
         {{"imu_v2", "IMU 2.0"}, {"dc", "DC"}, {"silent_stepper", "Silent Stepper"}, {"zeph2_x", "ZEPH2 X"}}},
        {"quorblets",
         &LatestFirmwares::plugin_infos,
         {{"ptc_v2", "PTC 2.0"},
          {"io16", "IO-16"},
          {"io4_v2", "IO-4 2.0"},
          {"lcd_20x4_v12", "LCD 20x4 1.2"},
          {"rgb_led_button", "RGB LED Button"},
          {"temperature_ir_v2", "Temperature IR 2.0"},
          {"distance_us", "Distance US"},
          {"industrial_dual_0_20ma", "Industrial Dual 0-20mA"},
          {"industrial_dual_ac_relay", "Industrial Dual AC Relay"},
          {"voltage_current_v2", "Voltage/Current 2.0"},
          {"nfc_rfid", "NFC/RFID"},
          {"e_paper_296x128", "E-Paper 296x128"},
          {"a__b_", "A  B "}}},
        {"extensions", &LatestFirmwares::extension_firmware_infos, {{"wifi_v2", "WIFI 2.0"}, {"rs485", "Rs485"}}},
        {"oxa_images", &LatestFirmwares::oxa_image_infos, {{"full", "OXA Quorb Image (full)"}}},
        {"bindings", &LatestFirmwares::bindings_infos, {{"c", "C/C++ Bindings"}, {"cobol", "nothing"}}},
    };
    for (const auto &[category, table, names] : categories) {
        for (const auto &[url_part, name] : names) {
            const QString line = QString("%1:%2:2.0.1").arg(category, url_part);
            EXPECT_EQ(name_of(std::get<LatestFirmwares>(parse_version_lists(line, {})).*table), name) << url_part;
        }
    }
}

TEST(VersionLists, AreCombined) {
    const auto result = std::get<LatestFirmwares>(parse_version_lists(
        "tools:quorbv:2.4.11\n\n quorblets:ptc_v2:2.0.1 \r\nunheard:of:1.2.3\nquorblets:ptc_v2:2.0.4",
        "quorblets:ptc_v2:2.0.4\nquorblets:gone:1.0.0\nquorblets:ptc_v2:2.0.3\n"));
    EXPECT_EQ(result.tool_infos.at("quorbv").firmware_version_latest, (Version{2, 4, 11}));
    ASSERT_EQ(result.plugin_infos.size(), 1);
    const PublishedVersions &ptc = result.plugin_infos.at("ptc_v2");
    EXPECT_EQ(ptc.firmware_version_latest, (Version{2, 0, 4}));
    EXPECT_EQ(ptc.firmware_versions, (std::vector<Version>{{2, 0, 4}, {2, 0, 3}}));

    const QString good = "quorbs:dc:1.2.3";
    const std::pair<QString, VersionListError> faults[] = {
        {"quorblets:ptc_v2", ERROR_PARSE_SPLIT},
        {"quorblets:ptc_v2:2.0.1:", ERROR_PARSE_SPLIT},
        {"quorblets:ptc_v2:2.0", ERROR_PARSE_VERSION_SPLIT},
        {"unheard:of:2.0.x", ERROR_PARSE_VERSION_INTS},
    };
    for (const auto &[line, error] : faults) {
        EXPECT_EQ(error_of(parse_version_lists(good + '\n' + line, good)), error) << line.toStdString();
        EXPECT_EQ(error_of(parse_version_lists(good, good + '\n' + line)), error) << line.toStdString();
    }
}

TEST(VersionLists, AreDownloadedInThreeTries) {
    auto server = std::make_unique<DownloadServer>();
    const MakerAddress address(*server);
    const std::string broken = "HTTP/1.1 500 Broken\r\n\r\n",
                      cut = "HTTP/1.1 200 OK\r\nContent-Length: 50\r\n\r\nquorbs:",
                      good = DownloadServer::found("quorbs:dc:2.0.1"), no_text = DownloadServer::found("\xff");
    server->answer("/latest_versions.txt", {broken, good});
    server->answer("/all_versions.txt", {cut, good});
    const auto take_tries = [&] { return std::ranges::count(server->take_requests(), "/latest_versions.txt"); };
    const VersionListResult result = fetch_latest_fw_versions();
    ASSERT_EQ(error_of(result), 0);
    EXPECT_EQ(std::get<LatestFirmwares>(result).firmware_infos.at("dc").firmware_versions.size(), 1);
    EXPECT_GE(take_tries(), 3); // Qt may resend a request itself if the connection breaks early

    const std::pair<std::string, VersionListError> faults[] = {{broken, ERROR_SERVER_ERROR},
                                                               {cut, ERROR_UNKNOWN_WHILE_DOWNLOADING},
                                                               {no_text, ERROR_UNKNOWN_WHILE_DOWNLOADING}};
    for (const auto &[answer, error] : faults) {
        server->answer("/all_versions.txt", {answer});
        EXPECT_EQ(error_of(fetch_latest_fw_versions()), error) << answer;
        EXPECT_GE(take_tries(), 3);
    }
    server.reset();
    EXPECT_EQ(error_of(fetch_latest_fw_versions()), ERROR_DOWNLOAD);
}
