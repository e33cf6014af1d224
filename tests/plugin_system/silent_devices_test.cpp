#include <gtest/gtest.h>

#include <QSpinBox>

#include "tests/support/tab_bench.h"

// Thirty open tabs poll devices that have stopped answering. Their calls time out only after an hour, and anything that
// had to wait for them would be blocked as long.
TEST(SilentDevices, DoNotDelayOthers) {
    TabBench bench;
    SimulatedDevice &live = bench.simulator.plug("hall_effect", "abc");
    auto *debounce = bench.open("abc")->findChild<QSpinBox *>("spin_debounce_period_ms");
    ASSERT_TRUE(TabBench::wait_for([&] { return debounce->isEnabled(); }));

    const std::vector<std::string> kinds = {
        "dc",        "stepper",  "silent_stepper", "servo",      "imu", "accelerometer",
        "analog_in", "joystick", "temperature_ir", "distance_ir"};
    std::vector<std::string> uids;
    for (int i = 0; i < 30; ++i) {
        uids.push_back({'x', "abcdefghij"[i % 10], "xyz"[i / 10]});
        bench.simulator.plug(kinds[i % 10], uids.back());
        bench.open(uids.back());
    }
    bench.finish_calls();
    bench.ipcon.set_timeout(3600);
    for (const std::string &uid : uids) {
        SimulatedDevice &device = bench.simulator.device(uid);
        const size_t answered = device.requests().size();
        device.misbehave({.silent = true});
        EXPECT_TRUE(bench.wait_for([&] { return device.requests().size() > answered; })) << uid;
    }

    for (int i = 0; i < 20; ++i) {
        debounce->setValue(debounce->value() % 200 + 1);
        emit debounce->editingFinished();
        EXPECT_NO_THROW(live.wait_for_request("set_edge_count_config"));
        QTest::qWait(100); // lets more timers queue calls
    }
    for (const std::string &uid : uids)
        QuorbletUnknown(uid, bench.ipcon); // replaces the tab's device object, which ends its calls
}
