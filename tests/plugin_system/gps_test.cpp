#include "tests/plugin_system/tab_cases.h"

#include <QDesktopServices>
#include <QTableWidget>
#include <QTextBrowser>

#include "plugin_system/plugins/gps/texts.h"

namespace {

using Call = TabBench::Call;

const Change SHOW_POSITION = {"button_show_position_in_google_maps", nullptr};

// Stands in for the user's web browser.
class Browser : public QTextBrowser {
public:
    Browser() { QDesktopServices::setUrlHandler("https", this, "setSource"); }
    ~Browser() override { QDesktopServices::unsetUrlHandler("https"); }

    void setSource(const QUrl &address) override { opened_ = address; }

    // Returns the address opened since the last call, without scheme and host.
    QString take_path() { return std::exchange(opened_, {}).toString(QUrl::RemoveScheme | QUrl::RemoveAuthority); }

private:
    QUrl opened_;
};

void set_fix(SimulatedDevice &receiver, bool fix) {
    const bool is_first = receiver.device_class().url_part == "gps";
    receiver.set("get_status", is_first ? json{fix ? 2 : 1, 7, 5} : json{fix, 7});
}

Change restart(const std::string &text, int type) {
    return {"button_" + text, nullptr, {{"restart", type}}};
}

const TabCase CASES[] = {
    {"gps",
     {{"get_coordinates", {57'123'468, "N", 8'000'000, "E", 150, 90, 120, 423}},
      {"get_status", {3, 11, 6}},
      {"get_altitude", {12'345, -4110}},
      {"get_motion", {9050, 1234}},
      {"get_date_time", {140'713, 195'923'568}}},
     {"57° 07’ 24.485’’", "N", "8° 00’ 00.000’’", "E", "1.20 / 0.90 / 1.50", "4.23 m", "3D Fix", "11", "6",
      "123.45 m (Geoidal Separation: -41.10 m)", "90.50°", "12.34 km/h", "2013-07-14 19:59:23 UTC"},
     {},
     {{"combo_format", "DD.dddddd°", {}, {"57.123468°", "8.000000°"}},
      {"combo_format", "DD° MM.mmmmm’", {}, {"57° 07.40808’", "8° 00.00000’"}},
      restart("hot_start", 0),
      restart("warm_start", 1),
      restart("cold_start", 2),
      restart("factory_reset", 3)}},
    {"gps_v2",
     {{"get_coordinates", {1111, "S", 180'000'000, "W"}},
      {"get_status", {true, 11}},
      {"get_altitude", {-5, 0}},
      {"get_motion", {0, 0}},
      {"get_date_time", {140'713, 195'923'568}},
      {"get_fix_led_config", 3}},
     {"0° 00’ 04.000’’", "S", "180° 00’ 00.000’’", "W", "Yes", "11", "-0.05 m (Geoidal Separation: 0.00 m)",
      "0.00 km/h", "(0.00°)", "2013-07-14 19:59:23.568 UTC"},
     {{"set_fix_led_config", 3}},
     {restart("hot_start", 0), restart("factory_reset", 3)}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(GpsReceivers, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(GpsReceivers, ShowOnlyValidTimes) {
    const std::tuple<uint32_t, uint32_t, QString> cases[] = {
        {0, 0, "Unknown"},
        {10'100, 0, "2000-01-01 00:00:00.000 UTC"},
        {290'223, 0, "Unknown"},
        {290'224, 235'959'007, "2024-02-29 23:59:59.007 UTC"},
        {290'224, 240'000'000, "Unknown"},
        {290'224, UINT32_MAX, "Unknown"},
    };
    for (const auto &[date, time, text] : cases)
        EXPECT_EQ(gps::time_text(date, time, Qt::ISODateWithMs), text);
}

TEST(GpsReceivers, KeepTheirPositionUntilTheyAreRestarted) {
    for (const std::string kind : {"gps", "gps_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        Browser browser;
        SimulatedDevice &receiver = bench.simulator.plug(kind, "abc");
        set_fix(receiver, false);
        receiver.set("get_coordinates", {{"latitude", 57'123'468}, {"ns", "N"}, {"longitude", 8'000'000}, {"ew", "W"}});
        PluginBase *tab = bench.open("abc");
        const auto *latitude = tab->findChild<QLabel *>("label_latitude");
        const auto map_path = [&] {
            make_change(tab, SHOW_POSITION);
            return browser.take_path();
        };
        const auto wait_for_next = [&](const char *function) {
            const size_t asked = receiver.requests(function).size();
            EXPECT_TRUE(bench.wait_for([&] { return receiver.requests(function).size() > asked; }));
        };
        expect_shown(tab, {"7"});
        EXPECT_EQ(latitude->text(), "Unknown");
        EXPECT_EQ(map_path(), "/moon/");

        set_fix(receiver, true);
        expect_shown(tab, {"57° 07’ 24.485’’"});
        EXPECT_EQ(map_path(), "/maps?q=N57.123468+W8.000000");
        set_fix(receiver, false);
        expect_shown(tab, {kind == "gps" ? "No Fix" : "No"});
        EXPECT_EQ(latitude->text(), "57° 07’ 24.485’’");

        // Even a pending answer must not bring the old fix back.
        set_fix(receiver, true);
        receiver.on("restart", [&] {
            set_fix(receiver, false);
            receiver.set("get_status", {{"satellites_view", 8}});
        });
        receiver.misbehave({.delay = 100ms}, "get_date_time");
        wait_for_next("get_date_time");
        make_change(tab, restart("warm_start", 1));
        EXPECT_EQ(latitude->text(), "Unknown");
        expect_shown(tab, {kind == "gps" ? "No Fix" : "No", "8"});
        EXPECT_EQ(latitude->text(), "Unknown");
        EXPECT_EQ(map_path(), "/moon/");

        receiver.set("get_coordinates", {{"ns", "?"}});
        wait_for_next("get_coordinates"); // otherwise the fix might be shown with older coordinates
        set_fix(receiver, true);
        expect_shown(tab, {"8° 00’ 00.000’’", "W"});
        EXPECT_EQ(latitude->text(), "Unknown");
        EXPECT_EQ(map_path(), "/moon/");
    }
}

TEST(GpsReceivers, ShowTheirSatellites) {
    TabBench bench;
    SimulatedDevice &receiver = bench.simulator.plug("gps_v2", "abc");
    receiver.set("get_satellite_status", {1, 2, 3});
    receiver.set("get_satellite_status", {45, 270, -9}, {1, 5});
    receiver.set("get_satellite_system_status_low_level", {0, json::array(), 1, 0, 0, 0}, 0);
    receiver.set("get_satellite_system_status_low_level", {2, {65, 70}, 3, 150, 90, 120}, 1);
    PluginBase *tab = bench.open("abc");
    auto *pages = tab->findChild<QTabWidget *>();
    ASSERT_EQ(pages->count(), 3);
    expect_shown(pages->widget(0), {"No Fix", "0.00 / 0.00 / 0.00", "None"});
    expect_shown(pages->widget(1), {"3D Fix", "1.20 / 0.90 / 1.50", "65, 70"});

    auto *table = pages->widget(1)->findChild<QTableWidget *>();
    const auto row = [&](int row) {
        QStringList texts = {table->verticalHeaderItem(row)->text()};
        for (int column = 0; column < 3; ++column)
            texts += table->item(row, column)->text();
        return texts;
    };
    EXPECT_TRUE(bench.wait_for([&] { return row(31) == QStringList({"Sat 96", "1", "2", "3"}); }));
    EXPECT_EQ(row(4), QStringList({"Sat 69", "45", "270", "-9"}));
    make_change(tab, restart("cold_start", 2));
    EXPECT_EQ(row(4), QStringList({"Sat 69", "0", "0", "0"}));
}

TEST(GpsReceivers, BlinkWithTheirPulse) {
    TabBench bench;
    SimulatedDevice &receiver = bench.simulator.plug("gps_v2", "abc");
    receiver.cancel("pulse");
    const auto *fix = bench.open("abc")->findChild<QLabel *>("label_fix");
    bench.finish_calls();
    receiver.callback("CALLBACK_PULSE_PER_SECOND");
    EXPECT_TRUE(bench.wait_for([&] { return fix->styleSheet().contains("green"); }));
    EXPECT_TRUE(bench.wait_for([&] { return fix->styleSheet().isEmpty(); }));
}
