#include "plugin_system/parts/detached_view.h"

#include <gmock/gmock.h>

#include "bindings/quorblet_dual_button.h"
#include "tests/support/tab_bench.h"

using testing::ElementsAre;

TEST(DetachedView, KeepsItsTabsDeviceBusyWhileTheTabIsLeft) {
    TabBench bench;
    bench.simulator.plug<QuorbletDualButton>("abc");
    PluginBase *tab = bench.add("abc");
    DetachedView detached(*tab, {"Detach Picture", "Picture", {200, 100}, {400, 300}},
                          [] { return new QLabel("view"); });
    const std::unique_ptr<QPushButton> button(detached.button());
    QStringList log;
    QObject::connect(&detached, &DetachedView::started, [&] { log += "started"; });
    QObject::connect(&detached, &DetachedView::stopped, [&] { log += "stopped"; });
    const auto events = [&] { return std::exchange(log, {}); };

    tab->start_plugin();
    EXPECT_THAT(events(), ElementsAre("started"));
    button->click();
    ASSERT_TRUE(detached.view());
    EXPECT_FALSE(button->isEnabled());
    EXPECT_EQ(detached.view()->window()->size(), QSize(400, 300));
    EXPECT_THAT(detached.view()->window()->windowTitle().toStdString(),
                testing::StartsWith("Picture - Quorb Viewer 2."));

    tab->stop_plugin();
    tab->start_plugin();
    EXPECT_THAT(events(), ElementsAre()) << "the window went on showing";
    tab->pause_plugin();
    tab->resume_plugin();
    EXPECT_THAT(events(), ElementsAre("stopped", "started")) << "without a connection there is nothing to show";

    tab->stop_plugin();
    tab->pause_plugin();
    tab->resume_plugin();
    EXPECT_THAT(events(), ElementsAre("stopped", "started")) << "a device that restarts has forgotten what it streamed";
    detached.view()->window()->close();
    EXPECT_THAT(events(), ElementsAre("stopped")) << "what the left tab had put off";
    tab->pause_plugin();
    tab->resume_plugin();
    EXPECT_THAT(events(), ElementsAre()) << "nothing is shown";
    EXPECT_FALSE(detached.view());
    EXPECT_TRUE(button->isEnabled());

    button->click();
    tab->start_plugin();
    const QPointer<QWidget> window = detached.view()->window();
    bench.close("abc");
    EXPECT_FALSE(window && window->isVisible()) << "it closes with its tab";
    EXPECT_THAT(events(), ElementsAre("started", "stopped"));
}
