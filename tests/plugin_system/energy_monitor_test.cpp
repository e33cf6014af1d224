#include "tests/plugin_system/tab_cases.h"

#include "bindings/quorblet_energy_monitor.h"
#include "widgets/plot_area.h"

namespace {

const TabCase CASES[] = {
    {"energy_monitor",
     {{"get_energy_data", {23012, 45, 123456, -9876, 10355, 3110, 987, 4998}},
      {"get_transformer_status", {true, true}},
      {"get_transformer_calibration", {{"voltage_ratio", 1923}, {"current_ratio", 3000}, {"phase_shift", 7}}}},
     {"230.12", "0.45", "1234.56", "-98.76", "103.55", "31.10", "0.98", "49.98"},
     {},
     {{"button_reset_energy", nullptr, {{"reset_energy", nullptr}}},
      {"spin_transformer_voltage_ratio", 25.56},
      {"spin_transformer_current_ratio", 0.29},
      {"button_save_transformer_settings",
       nullptr,
       {{"set_transformer_calibration", {{"voltage_ratio", 2556}, {"current_ratio", 29}, {"phase_shift", 0}}}}}}},
};

struct EnergyMonitor : testing::Test {
    // Returns the points of the voltage plot (0) or the current plot (1).
    const std::vector<PlotCurves::Point> &points(int plot) {
        return tab->findChildren<Plot *>()[plot]->curves().curves()[0].points;
    }

    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug<QuorbletEnergyMonitor>("abc");
    PluginBase *tab = nullptr;
};

} // namespace

INSTANTIATE_TEST_SUITE_P(EnergyMonitor, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST_F(EnergyMonitor, ShowsThatATransformerIsDisconnected) {
    device.set("get_energy_data", {23012, 45, 0, 0, 0, 0, 0, 0});
    tab = bench.open("abc");
    expect_shown(tab, {"230.12"});
    auto *voltage = tab->findChild<QLabel *>("label_voltage");
    const int width = voltage->sizeHint().width();
    device.set("get_transformer_status", {false, true});
    expect_shown(tab, {"Not Connected", "0.45"});
    device.set("get_transformer_status", {true, true});
    expect_shown(tab, {"230.12"});
    EXPECT_EQ(voltage->sizeHint().width(), width);
}

TEST_F(EnergyMonitor, ShowsBothWaveforms) {
    json waveform = json::array();
    for (int i = 0; i < 768; ++i) {
        waveform.push_back(i);
        waveform.push_back(-i);
    }
    device.set("get_waveform", waveform);
    tab = bench.open("abc");
    ASSERT_TRUE(bench.wait_for([&] { return !points(1).empty(); }));
    ASSERT_EQ(points(0).size(), 768u);
    EXPECT_DOUBLE_EQ(points(0).back().x, 55.10895);
    EXPECT_DOUBLE_EQ(points(0).back().y, 76.7);
    EXPECT_DOUBLE_EQ(points(1).back().y, -7.67);

    // Polling continues after a failure or an empty waveform, and the last curves stay.
    device.set("get_waveform", json::array());
    device.misbehave({.error_code = 3}, "get_waveform_low_level");
    const auto count = [&] { return device.requests("get_waveform_low_level").size(); };
    size_t before = count();
    ASSERT_TRUE(bench.wait_for([&] { return count() > before; }));
    device.misbehave({}, "get_waveform_low_level");
    before = count();
    ASSERT_TRUE(bench.wait_for([&] { return count() > before + 1; }));
    EXPECT_EQ(points(0).size(), 768u);

    tab->stop_plugin();
    bench.finish_calls();
    before = count();
    QTest::qWait(600);
    EXPECT_EQ(count(), before);
}

TEST_F(EnergyMonitor, LeavesAPauseAfterEachWaveform) {
    constexpr size_t REQUESTS = 52; // per waveform
    device.set("get_waveform", json(std::vector<int>(1536)));
    device.misbehave({.delay = 12ms}, "get_waveform_low_level");
    tab = bench.open("abc");
    const auto requests = [&] { return device.requests("get_waveform_low_level"); };
    ASSERT_TRUE(bench.wait_for([&] { return requests().size() > REQUESTS; }));
    EXPECT_GE(requests()[REQUESTS].time - requests()[REQUESTS - 1].time, 500ms);
}
