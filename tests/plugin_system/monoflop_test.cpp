#include <gmock/gmock.h>

#include <QComboBox>
#include <QDoubleSpinBox>

#include "bindings/quorblet_industrial_digital_out_4.h"
#include "bindings/quorblet_io4_v2.h"
#include "bindings/quorblet_solid_state_relay.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/parts/monoflop.h"
#include "tests/support/tab_bench.h"

using testing::ElementsAre;

namespace {

// A tab with nothing but monoflops.
template <class Dev> class MonoflopTab : public DeviceTab<Dev> {
public:
    MonoflopTab(IPConnection &ipcon, const std::string &uid, MonoflopPort (*make_port)(const Dev &), int channel_count)
        : DeviceTab<Dev>(ipcon, make_info(uid)), times(size_t(channel_count)) {
        std::vector<Monoflop::Channel> channels;
        for (int i = 0; i < channel_count; ++i) {
            auto *value = new QComboBox(this);
            value->addItem("High", 1);
            value->addItem("Low", 0);
            times[size_t(i)] = new QDoubleSpinBox(this);
            channels.push_back({i, value, times[size_t(i)]});
        }
        monoflop = new Monoflop(*this, make_port(this->device), channels, [this](int channel, int value) {
            changes += QString("%1: %2").arg(channel).arg(value);
        });
    }

    std::vector<QDoubleSpinBox *> times;
    Monoflop *monoflop;
    QStringList changes;

private:
    static std::shared_ptr<DeviceInfo> make_info(const std::string &uid) {
        auto info = make_device_info(Dev::DEVICE_IDENTIFIER, "a");
        info->uid = QString::fromStdString(uid);
        return info;
    }

    void activate() override { this->run_start(); } // doesn't wait for the bootloader mode
};

class MonoflopOfRelay : public testing::Test {
protected:
    void start_for_a_minute() {
        tab.start_plugin();
        tab.times[0]->setValue(60'000);
        tab.monoflop->trigger(0);
    }

    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug<QuorbletSolidStateRelay>("abc");
    MonoflopTab<QuorbletSolidStateRelay> tab{bench.ipcon, "abc", single_monoflop, 1};
};

} // namespace

TEST(Monoflop, FollowsAnOutputUntilItFlipsBack) {
    TabBench bench;
    auto &device = bench.simulator.plug<QuorbletIO4V2>("abc");
    for (int channel = 0; channel < 4; ++channel)
        device.set("get_configuration", {{"direction", "o"}, {"value", false}}, channel);
    MonoflopTab<QuorbletIO4V2> tab(bench.ipcon, "abc", channel_monoflop, 4);
    tab.start_plugin();
    bench.finish_calls();

    tab.times[2]->setValue(1500);
    tab.monoflop->trigger(2);
    EXPECT_TRUE(tab.monoflop->active(2));
    EXPECT_FALSE(tab.times[2]->isEnabled());
    EXPECT_EQ(bench.next_request(device, "set_monoflop"), json({{"channel", 2}, {"value", true}, {"time", 1500}}));
    EXPECT_TRUE(bench.wait_for([&] { return tab.times[2]->value() < 1500; })) << "it counts down";

    // Triggering again starts with the time that was set, not with the remaining one.
    tab.monoflop->trigger(2);
    EXPECT_EQ(bench.next_request(device, "set_monoflop"), json({{"channel", 2}, {"value", true}, {"time", 1500}}));

    EXPECT_TRUE(bench.wait_for([&] { return !tab.monoflop->active(2); }));
    EXPECT_EQ(tab.times[2]->value(), 1500);
    EXPECT_TRUE(tab.times[2]->isEnabled());
    EXPECT_EQ(tab.changes.first(), "2: 1");
    EXPECT_TRUE(bench.wait_for([&] { return tab.changes.last() == "2: 0"; }));
    tab.stop_plugin();
    bench.finish_calls();
    const size_t polls = device.requests("get_monoflop").size();
    QTest::qWait(120);
    EXPECT_EQ(device.requests("get_monoflop").size(), polls);
}

TEST_F(MonoflopOfRelay, KeepsATimeThatIsEnteredDuringTheFirstRead) {
    device.answer("get_monoflop", [] { return json{false, 700, 0}; });
    device.misbehave({.delay = 50ms}, "get_monoflop");
    tab.start_plugin();
    tab.times[0]->selectAll();
    QTest::keyClicks(tab.times[0], "25");
    bench.finish_calls();
    QTest::keyClicks(tab.times[0], "00");
    tab.monoflop->trigger(0);
    EXPECT_EQ(bench.next_request(device, "set_monoflop"), json({{"state", true}, {"time", 2500}}));
    bench.finish_calls();
}

TEST_F(MonoflopOfRelay, KeepsATimeThatIsEnteredAfterTheEnd) {
    device.answer("get_monoflop", [] { return json{true, 1000, 500}; });
    tab.start_plugin();
    ASSERT_TRUE(bench.wait_for([&] { return tab.monoflop->active(0); }));
    device.misbehave({.delay = 200ms}, "get_monoflop");
    const size_t asked = device.requests("get_monoflop").size();
    ASSERT_TRUE(bench.wait_for([&] { return device.requests("get_monoflop").size() > asked; }));
    device.answer("get_monoflop", [] { return json{false, 1000, 0}; });
    device.callback("CALLBACK_MONOFLOP_DONE", false);
    ASSERT_TRUE(bench.wait_for([&] { return !tab.monoflop->active(0); }));
    tab.times[0]->setValue(2500);
    bool answered = false;
    async_call(&tab, [] {}, [&] { answered = true; }, Ignore{}, {.queue = "abc"}); // runs after the pending read
    ASSERT_TRUE(bench.wait_for([&] { return answered; }));
    EXPECT_FALSE(tab.monoflop->active(0)) << "the answer is from before the end";
    EXPECT_EQ(tab.times[0]->value(), 2500);
}

TEST_F(MonoflopOfRelay, FollowsAnOutputThatIsTriggeredAgainAsItEnds) {
    start_for_a_minute();
    ASSERT_TRUE(bench.wait_for([&] { return tab.times[0]->value() < 60'000; }));
    device.callback("CALLBACK_MONOFLOP_DONE", false); // of the previous run, handled after the answer
    ASSERT_TRUE(bench.wait_for([&] { return tab.changes.contains("0: 0"); }));
    EXPECT_TRUE(bench.wait_for([&] { return tab.monoflop->active(0); }));
}

TEST_F(MonoflopOfRelay, NoticesAnEndDuringALostConnectionAlsoIfTheFirstReadFails) {
    start_for_a_minute();
    bench.finish_calls();
    tab.pause_plugin();
    device.cancel("monoflop 0"); // its report is lost
    device.misbehave({.error_code = 3, .requests = 1}, "get_monoflop");
    tab.resume_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return tab.times[0]->isEnabled(); }));
}

// Another program may trigger monoflops faster than the link can answer.
TEST_F(MonoflopOfRelay, QuickEndsDoNotPileUpReads) {
    device.misbehave({.delay = 50ms}, "get_monoflop");
    tab.start_plugin();
    constexpr int ENDS = 20;
    for (int i = 0; i < ENDS; ++i)
        device.callback("CALLBACK_MONOFLOP_DONE", false);
    ASSERT_TRUE(bench.wait_for([&] { return tab.changes.size() == ENDS; }));
    bool answered = false;
    async_call(&tab, [] {}, [&] { answered = true; }, Ignore{}, {.queue = "abc", .can_wait = true}); // runs last
    ASSERT_TRUE(bench.wait_for([&] { return answered; }));
    EXPECT_LE(device.requests("get_monoflop").size(), 3);
}

TEST(Monoflop, SupportsAllFormsOfTheProtocol) {
    TabBench bench;
    auto &masks = bench.simulator.plug<QuorbletIndustrialDigitalOut4>("abc");
    MonoflopTab<QuorbletIndustrialDigitalOut4> mask_tab(bench.ipcon, "abc", bitmask_monoflop, 4);
    mask_tab.monoflop->trigger(0);
    mask_tab.monoflop->trigger(2);
    EXPECT_EQ(bench.next_request(masks, "set_monoflop"),
              json({{"selection_mask", 1}, {"value_mask", 1}, {"time", 1000}}));
    EXPECT_EQ(bench.next_request(masks, "set_monoflop"),
              json({{"selection_mask", 4}, {"value_mask", 4}, {"time", 1000}}));
    bench.finish_calls();
    mask_tab.changes.clear();
    masks.callback("CALLBACK_MONOFLOP_DONE", {0b0101, 0b0100});
    EXPECT_TRUE(bench.wait_for([&] { return mask_tab.changes.size() == 2; }));
    EXPECT_THAT(mask_tab.changes, ElementsAre("0: 0", "2: 1"));
    EXPECT_FALSE(mask_tab.monoflop->active(0) || mask_tab.monoflop->active(2));

    auto &single = bench.simulator.plug<QuorbletSolidStateRelay>("abd");
    MonoflopTab<QuorbletSolidStateRelay> single_tab(bench.ipcon, "abd", single_monoflop, 1);
    single_tab.monoflop->trigger(0);
    EXPECT_EQ(bench.next_request(single, "set_monoflop"), json({{"state", true}, {"time", 1000}}));
}

TEST(Monoflop, FollowsRunningMonoflopsAndIdleChannels) {
    TabBench bench;
    auto &device = bench.simulator.plug<QuorbletSolidStateRelay>("abc");
    device.answer("get_monoflop", [] { return json{true, 5000, 4000}; });
    MonoflopTab<QuorbletSolidStateRelay> tab(
        bench.ipcon, "abc",
        [](const QuorbletSolidStateRelay &relay) {
            MonoflopPort port = single_monoflop(relay);
            port.invalid_parameter_means_idle = true;
            return port;
        },
        1);
    tab.start_plugin();
    EXPECT_TRUE(bench.wait_for([&] { return tab.times[0]->value() == 4000; }));
    EXPECT_FALSE(tab.times[0]->isEnabled());

    device.misbehave({.error_code = 1}, "get_monoflop");
    EXPECT_TRUE(bench.wait_for([&] { return tab.times[0]->isEnabled(); }));
    EXPECT_EQ(tab.times[0]->value(), 5000);
    EXPECT_EQ(tab.error_count(), 0);
}
