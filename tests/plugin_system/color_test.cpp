#include "tests/plugin_system/tab_cases.h"

#include "plugin_system/plugins/color/color_of_temperature.h"
#include "widgets/color_frame.h"

namespace {

const TabCase CASES[] = {
    {"color",
     {{"get_color", {1000, 2000, 3000, 65535}},
      {"get_illuminance", 1000},
      {"get_color_temperature", 800},
      {"get_config", {3, 3}},
      {"is_light_on", 0}},
     {"R: 1000", "G: 2000", "B: 3000", "C: 65535", "Illuminance: 75.8 lx (Lux)", "Color Temperature: 800 K", "60x",
      "154 ms"},
     {},
     {{"combo_gain", "1x", {{"set_config", {{"gain", 0}, {"integration_time", 3}}}}, {"Illuminance: 4545.5 lx (Lux)"}},
      {"combo_integration_time",
       "2.4 ms",
       {{"set_config", {{"gain", 0}, {"integration_time", 0}}}},
       {"Illuminance: 291666.7 lx (Lux)"}},
      {"check_enable_light", false, {{"light_off", nullptr}}},
      {"check_enable_light", true, {{"light_on", nullptr}}}}},
    // An unknown gain selects nothing, and the illuminance is still computed with the default configuration.
    {"color_v2",
     {{"get_color", {1, 2, 3, 4}}, {"get_illuminance", 1000}, {"get_configuration", {9, 4}}, {"get_light", true}},
     {"Illuminance: 75.8 lx (Lux)", "700 ms"},
     {},
     {{"check_enable_light", false, {{"set_light", false}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Color, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(Color, OfATemperature) {
    EXPECT_EQ(get_color_of_temperature(800), QColor(255, 56, 0));
    EXPECT_EQ(get_color_of_temperature(1900).blue(), 0);
    EXPECT_EQ(get_color_of_temperature(2000), QColor(255, 137, 18));
    EXPECT_EQ(get_color_of_temperature(6500), QColor(255, 249, 253));
    EXPECT_EQ(get_color_of_temperature(45000), QColor(155, 188, 255));
    for (int kelvin = 1100; kelvin <= 40000; kelvin += 100) {
        const QColor color = get_color_of_temperature(kelvin), cooler = get_color_of_temperature(kelvin - 100);
        EXPECT_LE(color.red(), cooler.red()) << kelvin;
        EXPECT_GE(color.blue(), cooler.blue()) << kelvin;
        EXPECT_TRUE(kelvin <= 6600 ? color.green() >= cooler.green() : color.green() <= cooler.green()) << kelvin;
    }
}

TEST(Color, SwatchesAndWarningsFollowTheValues) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("color_v2", "abc");
    device.set("get_color", {65535, 32768, 0, 65535});
    device.set("get_configuration", {0, 4}); // one count is 1 lx
    device.set("get_illuminance", 10000);
    device.set("get_color_temperature", 6551); // shown as 6600 K
    const PluginBase *tab = bench.open("abc");

    const auto swatches = tab->findChildren<ColorFrame *>();
    ASSERT_EQ(swatches.size(), 3);
    const QColor expected[] = {QColor(255, 127, 0), QColor(127, 127, 127), QColor(254, 249, 255)};
    for (int i = 0; i < 3; ++i)
        EXPECT_TRUE(bench.wait_for([&] { return swatches[i]->color() == expected[i]; }))
            << i << " " << swatches[i]->color().name().toStdString();

    const auto is_red = [tab](const QString &name) {
        return tab->findChild<QWidget *>(name)->styleSheet().contains("red");
    };
    EXPECT_TRUE(bench.wait_for([&] { return is_red("button_r"); }));
    EXPECT_FALSE(is_red("button_g"));
    EXPECT_TRUE(is_red("label_illuminance") && is_red("label_color_temperature"));
    device.set("get_color", {65534, 32768, 0, 65535});
    device.set("get_color_temperature", 6550);
    EXPECT_TRUE(bench.wait_for([&] { return !is_red("button_r"); }));
    EXPECT_FALSE(is_red("label_illuminance") || is_red("label_color_temperature"));
    EXPECT_TRUE(bench.wait_for([&] { return swatches[2]->color() == QColor(255, 249, 253); }));
}
