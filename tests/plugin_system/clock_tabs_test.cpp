#include <semaphore>

#include <QListWidget>

#include "plugin_system/plugins/real_time_clock/date_time.h"
#include "simulator/devices/crystal_clock.h"
#include "tests/plugin_system/tab_cases.h"

namespace {

const json TUESDAY = {{"year", 2024}, {"month", 3},  {"day", 5},          {"hour", 7},
                      {"minute", 8},  {"second", 9}, {"centisecond", 10}, {"weekday", 2}};
const json NO_ALARM = {{"month", -1},  {"day", -1},     {"hour", -1},    {"minute", -1},
                       {"second", -1}, {"weekday", -1}, {"interval", -1}};

json with(json values, const json &changes) {
    values.update(changes);
    return values;
}

const std::vector<Change> CHANGES = {
    {"button_load_manual", nullptr},
    {"button_save_manual", nullptr, {{"set_date_time", TUESDAY}}},
    {"combo_manual_weekday", "Sunday"},
    {"spin_manual_100th", 99},
    {"button_save_manual", nullptr, {{"set_date_time", with(TUESDAY, {{"weekday", 7}, {"centisecond", 99}})}}},
    {"spin_alarm_interval", 60},
    {"spin_alarm_month", 0},
    {"button_set_alarm", nullptr}, // not written: there is no month 0
    {"spin_alarm_month", -1},
    {"button_set_alarm",
     nullptr,
     {{"set_alarm", with(NO_ALARM, {{"hour", 7}, {"minute", 30}, {"weekday", 7}, {"interval", 60}})}}},
    {"button_disable_alarm", nullptr, {{"set_alarm", NO_ALARM}}, {"Disabled"}},
};
const json SUNDAY_ALARM = {-1, -1, 7, 30, -1, 7, -1};

const TabCase CASES[] = {
    {"real_time_clock",
     {{"get_date_time", TUESDAY}, {"get_alarm", SUNDAY_ALARM}},
     {"2024", "03", "05", "07", "08", "09", "10", "Tuesday", "Sunday"},
     {},
     CHANGES},
    {"real_time_clock_v2",
     {{"get_date_time", TUESDAY}, {"get_alarm", SUNDAY_ALARM}},
     {"2024", "03", "05", "07", "08", "09", "10", "Tuesday", "Sunday"},
     {},
     CHANGES},
};

// Returns the fields of a row, joined by spaces.
QString row_text(const PluginBase *tab, const QString &row) {
    QString text;
    for (const char *field : {"year", "month", "day", "hour", "minute", "second", "100th", "weekday"})
        text += tab->findChild<QLabel *>("label_" + row + "_" + field)->text() + " ";
    return text.trimmed();
}

} // namespace

INSTANTIATE_TEST_SUITE_P(Clocks, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(RealTimeClock, SavesTheLocalTime) {
    constexpr const char *FIELDS[] = {"year", "month", "day", "hour", "minute", "second", "centisecond", "weekday"};
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("real_time_clock", "abc");
    PluginBase *tab = bench.add("abc");
    auto *save = tab->findChild<QPushButton *>("button_save_local");
    EXPECT_EQ(row_text(tab, "local"), "2000 01 01 00 00 00 00 Saturday"); // until the clock answers
    std::binary_semaphore earlier_call(0);
    tab->queue([&] { earlier_call.acquire(); });
    save->click();
    const real_time_clock::DateTime clicked = real_time_clock::get_local_time();
    EXPECT_TRUE(TabBench::wait_for([&] { return real_time_clock::get_local_time() > clicked; }));
    earlier_call.release();
    const auto saved = bench.next_request(device, "set_date_time");
    ASSERT_TRUE(saved);
    real_time_clock::DateTime time = clicked;
    std::ranges::transform(FIELDS, time.begin(), [&](const char *field) { return saved->at(field).get<int>(); });
    EXPECT_GT(time, clicked);

    tab->start_plugin();
    EXPECT_TRUE(TabBench::wait_for([&] { return !row_text(tab, "local").startsWith("2000"); }));
    const QString shown = row_text(tab, "local");
    save->click();
    tab->stop_plugin();
    EXPECT_TRUE(bench.next_request(device, "set_date_time"));
    // The simulated clock also keeps the weekday.
    tab->start_plugin();
    EXPECT_TRUE(TabBench::wait_for([&] { return row_text(tab, "quorblet").left(16) == shown.left(16); }));
    EXPECT_EQ(row_text(tab, "quorblet").section(' ', -1), shown.section(' ', -1));
}

TEST(RealTimeClock, AnInvalidWeekdaySelectsNothing) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("real_time_clock_v2", "abc");
    device.set("get_date_time", with(TUESDAY, {{"weekday", 0}}));
    device.set("get_alarm", with(NO_ALARM, {{"weekday", 200 - 256}}));
    PluginBase *tab = bench.open("abc");
    EXPECT_TRUE(TabBench::wait_for([&] { return row_text(tab, "quorblet") == "2024 03 05 07 08 09 10"; }));
    bench.finish_calls();
    EXPECT_FALSE(tab->findChild<QPushButton *>("button_set_alarm")->isEnabled());
    tab->findChild<QPushButton *>("button_load_manual")->click();
    EXPECT_FALSE(tab->findChild<QPushButton *>("button_save_manual")->isEnabled());
    device.callback("CALLBACK_ALARM", {2024, 3, 5, 7, 8, 9, 10, 255, 0});
    auto *triggered = tab->findChild<QListWidget *>();
    EXPECT_TRUE(TabBench::wait_for([&] { return triggered->count() == 1; }));
    EXPECT_EQ(triggered->item(0)->text(), "2024-03-05 T 07:08:09.10 ");
}

TEST(RealTimeClock, OldFirmwareHasNoAlarm) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("real_time_clock", "abc", {.firmware = {2, 0, 0}});
    const PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    EXPECT_TRUE(device.requests("get_alarm").empty());
    const auto *group = tab->findChild<QListWidget *>()->parentWidget();
    EXPECT_FALSE(group->isEnabled());
    EXPECT_EQ(group->property("title"), "Alarm (FW Version >= 2.0.1 required)");
}

TEST(RealTimeClock, ListsAlarmsAndFollowsTheNextOne) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("real_time_clock", "abc");
    equip_clock(device, 0, [&device] { return 10 * device.seconds(); });
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    make_change(tab, {"spin_manual_hour", 23});
    make_change(tab, {"spin_manual_minute", 59});
    make_change(tab, {"spin_manual_second", 50});
    make_change(tab, {"button_save_manual", nullptr});
    make_change(tab, {"spin_alarm_second", 55});
    make_change(tab, {"spin_alarm_interval", 10});
    make_change(tab, {"button_set_alarm", nullptr});
    auto *triggered = tab->findChild<QListWidget *>();
    ASSERT_TRUE(TabBench::wait_for([&] { return triggered->count() == 2; }));
    EXPECT_EQ(triggered->item(0)->text().left(21), "2000-01-01 T 23:59:55");
    EXPECT_EQ(triggered->item(1)->text().left(21), "2000-01-02 T 00:00:05");
    EXPECT_TRUE(triggered->item(1)->text().endsWith(" Sunday"));
    EXPECT_TRUE(TabBench::wait_for([&] { return tab->findChild<QSpinBox *>("spin_alarm_second")->value() == 15; }));

    // A value that is being entered isn't overwritten.
    make_change(tab, {"spin_alarm_day", 31});
    ASSERT_TRUE(TabBench::wait_for([&] { return triggered->count() == 3; }));
    bench.finish_calls();
    EXPECT_EQ(tab->findChild<QSpinBox *>("spin_alarm_day")->value(), 31);
    make_change(tab, {"button_clear", nullptr});
    EXPECT_EQ(triggered->count(), 0);
}

TEST(RealTimeClock, FollowsTheAlarmAgainOnceNothingIsTyped) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("real_time_clock", "abc");
    const auto set_alarm = [&](int second) { // on February 30, so that it never goes off by itself
        device.set("get_alarm", with(NO_ALARM, {{"month", 2}, {"day", 30}, {"second", second}}));
    };
    set_alarm(5);
    PluginBase *tab = bench.open("abc");
    auto *second = tab->findChild<QSpinBox *>("spin_alarm_second");
    ASSERT_TRUE(TabBench::wait_for([&] { return second->value() == 5; }));
    const auto ring = [&](int next) {
        const auto *triggered = tab->findChild<QListWidget *>();
        const int before = triggered->count();
        set_alarm(next);
        device.callback("CALLBACK_ALARM", {2024, 3, 5, 7, 8, 9, 10, 2, 0});
        ASSERT_TRUE(TabBench::wait_for([&] { return triggered->count() > before; }));
        bench.finish_calls();
    };
    second->selectAll();
    QTest::keyClick(second, Qt::Key_5);
    ring(15);
    EXPECT_EQ(second->value(), 5);
    QTest::keyClick(second, Qt::Key_Return);
    ring(25);
    EXPECT_EQ(second->value(), 25);
}
