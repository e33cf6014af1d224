#include <gtest/gtest.h>

#include "tests/support/tab_bench.h"

// Over a slow link, a tab queues many reads, some of which take many requests. User commands must not wait for them.
TEST(SlowLink, UserCommandsRunBeforeQueuedReads) {
    constexpr int BEFORE_IT = 12; // requests; only a busy computer sends more than a few first
    for (const char *kind : {"silent_stepper_v2", "performance_dc", "industrial_dual_relay", "energy_monitor", "dmx",
                             "lcd_128x64", "e_paper_296x128", "thermal_imaging", "led_strip_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.misbehave({.delay = 20ms});
        PluginBase *tab = bench.open("abc");
        if (auto *animation = tab->findChild<QPushButton *>("button_show_moving_color_dot"))
            animation->click();
        for (const int pause_ms : {0, 30, 100}) {
            QTest::qWait(pause_ms);
            const size_t asked = device.requests().size(), done = device.requests("get_identity").size();
            tab->queue([device = *tab->api_device()] { device.get_identity(); });
            ASSERT_TRUE(bench.wait_for([&] { return device.requests("get_identity").size() > done; }));
            const auto requests = device.requests();
            const auto click = std::ranges::find(requests.begin() + ptrdiff_t(asked), requests.end(), "get_identity",
                                                 &Request::function);
            EXPECT_LE(click - requests.begin() - ptrdiff_t(asked), BEFORE_IT) << pause_ms;
        }
    }
}
