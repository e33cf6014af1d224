#include "main_window/developer_window.h"

#include <gtest/gtest.h>

#include "bindings/quorblet_dual_button.h"
#include "tests/support/tab_bench.h"

TEST(DeveloperWindow, FindsADeviceThatOutlivesItsTab) {
    TabBench bench;
    bench.simulator.plug<QuorbletDualButton>("abc");
    DeveloperWindow window(nullptr);
    const auto sweep = [&] {
        bench.finish_calls();
        window.findChild<QAbstractButton *>("button_force_garbage_collector")->click();
        QStringList numbers;
        for (const char *name : {"label_runs", "label_objects", "label_collected", "label_uncollectable"})
            numbers += window.findChild<QLabel *>(name)->text();
        return numbers.join(' ');
    };

    auto kept = std::make_unique<Device>(*bench.add("abc")->api_device());
    EXPECT_EQ(sweep(), "1 2 0 0") << "the tab and its device";
    get_main_window()->remove_device_tab("abc");
    EXPECT_EQ(sweep(), "2 1 0 1");
    EXPECT_EQ(sweep(), "3 1 0 1") << "counted only once";
    kept.reset();
    EXPECT_EQ(sweep(), "4 0 1 1");
}
