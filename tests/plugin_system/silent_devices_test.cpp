#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QSpinBox>

#include "tests/support/tab_bench.h"

// Thirty tabs whose devices don't answer any more, all of them open and polling. Each call of theirs waits 2.5 s.
TEST(SilentDevices, ThirtyOfThemSlowNobodyDown) {
    TabBench bench;
    SimulatedDevice &live = bench.simulator.plug("hall_effect", "abc");
    auto *debounce = bench.open("abc")->findChild<QSpinBox *>("spin_debounce_period_ms");
    ASSERT_TRUE(TabBench::wait_for([&] { return debounce->isEnabled(); }));

    // From the end of editing until the device has the new value.
    const auto measure = [&] {
        constexpr int TIMES = 20;
        QElapsedTimer clock;
        clock.start();
        for (int i = 0; i < TIMES; ++i) {
            debounce->setValue(debounce->value() % 200 + 1);
            emit debounce->editingFinished();
            live.wait_for_request("set_edge_count_config");
            QApplication::processEvents();
        }
        return double(clock.elapsed()) / TIMES;
    };
    const double alone_ms = measure();

    const std::vector<std::string> kinds = {
        "dc",        "stepper",  "silent_stepper", "servo",      "imu", "accelerometer",
        "analog_in", "joystick", "temperature_ir", "distance_ir"};
    std::vector<SimulatedDevice *> silent;
    for (int i = 0; i < 30; ++i) {
        const std::string uid = {'x', "abcdefghij"[i % 10], "xyz"[i / 10]};
        silent.push_back(&bench.simulator.plug(kinds[i % 10], uid));
        bench.open(uid);
    }
    bench.finish_calls();
    for (SimulatedDevice *device : silent)
        device->misbehave({.silent = true});
    QTest::qWait(3000); // until every poll waits, and the reads of timers queue up behind them
    const double beside_them_ms = measure();

    RecordProperty("alone_us", int(1000 * alone_ms));
    RecordProperty("beside_thirty_silent_devices_us", int(1000 * beside_them_ms));
    EXPECT_LT(beside_them_ms, 100) << "alone it takes " << alone_ms << " ms";
}
