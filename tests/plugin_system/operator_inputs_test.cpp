#include "plugin_system/plugins/joystick/joystick_frame.h"
#include "tests/plugin_system/tab_cases.h"
#include "widgets/knob_widget.h"

namespace {

const TabCase CASES[] = {
    {"joystick",
     {{"get_position", {100, -37}}},
     {"X: 100", "Y: -37"},
     {},
     {{"button_calibrate_zero", nullptr, {{"calibrate", nullptr}}}}},
    {"joystick_v2",
     {{"get_position", {0, -100}}},
     {"X: 0", "Y: -100"},
     {},
     {{"button_calibrate_zero", nullptr, {{"calibrate", nullptr}}}}},
    {"linear_poti", {{"get_position", 42}}, {"Position: 42"}},
    {"linear_poti_v2", {{"get_position", 100}}, {"Position: 100"}},
    {"rotary_poti", {{"get_position", -150}}, {"Position: -150"}},
    {"rotary_poti_v2", {{"get_position", 7}}, {"Position: 7"}},
    {"rotary_encoder", {{"get_count", -5}}, {"Count: -5"}},
    {"rotary_encoder_v2", {{"get_count", 2147483647}}, {"Count: 2147483647"}},
    // A change preserves the other settings of the motor.
    {"motorized_linear_poti",
     {{"get_position", 12}, {"get_motor_position", {70, 1, true, true}}},
     {"Potentiometer Position: 12", "Motor Target Position: 70", "Smooth"},
     {},
     {{"slider_motor_target_position",
       71,
       {{"set_motor_position", {{"position", 71}, {"drive_mode", 1}, {"hold_position", true}}}},
       {"Motor Target Position: 71"}},
      {"combo_drive_mode",
       "Fast",
       {{"set_motor_position", {{"position", 71}, {"drive_mode", 0}, {"hold_position", true}}}}},
      {"check_hold_position",
       false,
       {{"set_motor_position", {{"position", 71}, {"drive_mode", 0}, {"hold_position", false}}}}}}},
};

// Returns whether this pixel in the tab's picture of the device is mainly red.
template <class Picture> bool is_red(const PluginBase *tab, const QPoint &place) {
    const QColor color = tab->findChild<Picture *>()->grab().toImage().pixelColor(place);
    return color.red() > 2 * color.green();
}

} // namespace

INSTANTIATE_TEST_SUITE_P(OperatorInputs, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(Joystick, ShowsWhereItIsAndWhetherItIsPressed) {
    for (const std::string kind : {"joystick", "joystick_v2"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        device.set("is_pressed", false);
        device.set("get_position", {100, -100});
        PluginBase *tab = bench.open("abc");
        const QPoint center(210, 210), edge(215, 210);
        const auto wait_for_red = [&](const QPoint &place, bool red) {
            return TabBench::wait_for([&] { return is_red<joystick::JoystickFrame>(tab, place) == red; });
        };
        EXPECT_TRUE(wait_for_red(edge, true));
        EXPECT_TRUE(wait_for_red(center, false));
        device.set("is_pressed", true);
        EXPECT_TRUE(wait_for_red(center, true));
        device.set("is_pressed", false);
        EXPECT_TRUE(wait_for_red(center, false));
    }
}

TEST(RotaryEncoder, TurnsTheDialOnceInAFullTurn) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("rotary_encoder_v2", "abc");
    PluginBase *tab = bench.open("abc");
    const auto *dial = tab->findChild<KnobWidget *>();
    for (const auto &[count, value] :
         {std::pair(-1, 11), {11, 23}, {12, 0}, {-13, 23}, {INT32_MIN, 4}, {INT32_MAX, 19}}) {
        device.set("get_count", count);
        EXPECT_TRUE(TabBench::wait_for([&] { return dial->get_value() == value; }))
            << count << ": " << dial->get_value();
    }
}

TEST(RotaryEncoder, CountsFromZeroAfterAReset) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("rotary_encoder", "abc");
    device.set("get_count", 500);
    PluginBase *tab = bench.open("abc");
    expect_shown(tab, {"Count: 500"});
    tab->findChild<QPushButton *>("button_reset_count")->click();
    EXPECT_TRUE(TabBench::wait_for([&] { return std::abs(device.get("get_count", false).get<int>()) < 50; }));
    device.set("get_count", 3);
    expect_shown(tab, {"Count: 3"});
}

TEST(RotaryEncoder, ShowsWhetherItIsPressed) {
    using Firmware = std::array<uint8_t, 3>;
    for (const auto &[kind, firmware, inverted] : {std::tuple("rotary_encoder", Firmware{2, 0, 1}, true),
                                                   {"rotary_encoder", Firmware{2, 0, 2}, false},
                                                   {"rotary_encoder_v2", Firmware{2, 0, 0}, false}}) {
        SCOPED_TRACE(testing::Message() << kind << " " << int(firmware[2]));
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc", {.firmware = firmware});
        device.set("get_count", 1);
        device.set("is_pressed", !inverted);
        PluginBase *tab = bench.open("abc");
        bench.finish_calls();
        const auto is_lit = [tab] { return is_red<KnobWidget>(tab, tab->findChild<KnobWidget *>()->rect().center()); };
        EXPECT_TRUE(is_lit());
        device.set("is_pressed", inverted);
        EXPECT_TRUE(TabBench::wait_for([&] { return !is_lit(); }));
        device.set("is_pressed", !inverted);
        EXPECT_TRUE(TabBench::wait_for(is_lit));
    }
}

TEST(MotorizedLinearPoti, GoesWhereTheSliderIsDragged) {
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("motorized_linear_poti", "abc");
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    auto *target = tab->findChild<QSlider *>("slider_motor_target_position");
    for (const int position : {51, 52, 90})
        target->setValue(position);
    expect_shown(tab, {"Potentiometer Position: 90"});
    EXPECT_EQ(device.get("get_motor_position")["position_reached"], true);
}
