#include "tests/plugin_system/tab_cases.h"

#include <QErrorMessage>
#include <QInputDialog>
#include <QTextEdit>

#include "widgets/speedo_meter.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Call = TabBench::Call;

namespace {

const TabCase CASES[] = {
    {"dc",
     {{"get_drive_mode", 1},
      {"get_velocity", -20000},
      {"get_current_velocity", -32767},
      {"get_acceleration", 5000},
      {"get_pwm_frequency", 300},
      {"is_enabled", true},
      {"get_stack_input_voltage", 950},
      {"get_external_input_voltage", 12340},
      {"get_minimum_voltage", 7000},
      {"get_current_consumption", 1000}},
     {"0.9V", "12.3V", "1A", "-32767 (100.0%)", "7V", "-20000", "5000", "300"},
     {},
     {{"check_enable_dc_motor", false, {{"disable", nullptr}}},
      {"check_enable_dc_motor", true, {{"enable", nullptr}}},
      {"slider_velocity", 16384, {{"set_velocity", 16384}}, {"16384"}},
      {"spin_acceleration", 0, {{"set_acceleration", 0}}},
      {"spin_pwm_frequency_hz", 20000, {{"set_pwm_frequency", 20000}}},
      {"button_drive_brake", true, {{"set_drive_mode", 0}}},
      {"button_full_brake", nullptr, {{"full_brake", nullptr}}, {"16384"}}}},
    {"dc_v2",
     {{"get_drive_mode", 0},
      {"get_velocity", 20000},
      {"get_current_velocity", 0},
      {"get_motion", {5000, 6001}},
      {"get_pwm_frequency", 1500},
      {"get_enabled", true},
      {"get_power_statistics", {950, 1000}}},
     {"950mV", "1.0A", "0 (0.0%)", "20000", "5000", "6001", "1500"},
     {},
     {{"check_enable_dc_motor", false, {{"set_enabled", false}}},
      {"spin_acceleration", 0, {{"set_motion", {{"acceleration", 0}, {"deceleration", 6001}}}}},
      {"slider_deceleration", 7, {{"set_motion", {{"acceleration", 0}, {"deceleration", 7}}}}},
      {"spin_pwm_frequency_hz", 50000, {{"set_pwm_frequency", 50000}}},
      {"button_drive_coast", true, {{"set_drive_mode", 1}}},
      {"button_full_brake", nullptr, {{"full_brake", nullptr}}, {"0"}}}},
    // A stepper motor's settings are written back, its ramps one after the other. The state of its driver isn't.
    {"stepper",
     {{"get_max_velocity", 6000},
      {"get_speed_ramping", {1000, 2001}},
      {"get_decay", 7000},
      {"is_enabled", true},
      {"is_sync_rect", true},
      {"get_step_mode", 4},
      {"get_current_position", -12},
      {"get_remaining_steps", 34},
      {"get_current_velocity", 5001},
      {"get_stack_input_voltage", 65535},
      {"get_minimum_voltage", 12000},
      {"get_motor_current", 1250}},
     {"6000", "1000", "2001", "7000", "Quarter", "-12", "34", "5001", "65.5V", "12V", "1.2A"},
     {{"enable_status_led", nullptr},
      {"set_max_velocity", 6000},
      {"set_speed_ramping", {{"acceleration", 1000}, {"deacceleration", 0}}},
      {"set_speed_ramping", {{"acceleration", 1000}, {"deacceleration", 2001}}},
      {"set_decay", 7000},
      {"set_sync_rect", true},
      {"set_step_mode", 4}},
     {{"slider_deceleration", 3000, {{"set_speed_ramping", {{"acceleration", 1000}, {"deacceleration", 3000}}}}},
      {"combo_mode", "Eigth", {{"set_step_mode", 8}}},
      {"check_enable_synchronous_rectification", false, {{"set_sync_rect", false}}},
      {"button_full_brake", nullptr, {{"full_brake", nullptr}}},
      {"check_enable_stepper_motor", false, {{"disable", nullptr}}}},
     {2, 3, 1}},
    {"stepper",
     {{"get_max_velocity", 0}, {"get_speed_ramping", {0, 0}}, {"get_decay", 0}, {"get_step_mode", 3}},
     {"Full", "0V"},
     {},
     {},
     {2, 3, 0}},
    // A change writes all settings of its page. The pages aren't written back when they are read.
    {"silent_stepper",
     {{"get_max_velocity", 0},
      {"get_speed_ramping", {0, 7}},
      {"is_enabled", true},
      {"get_step_configuration", {7, false}},
      {"get_basic_configuration", {100, 200, 300, 400, 500, 600, 700, true}},
      {"get_spreadcycle_configuration", {1, true, 2, 3, -3, 4, 1, 2, true}},
      {"get_stealth_configuration", {true, 1, 2, false, true, 3}},
      {"get_coolstep_configuration", {1, 2, 3, 3, 1, -64, 1}},
      {"get_misc_configuration", {true, 5}},
      {"get_driver_status", {3, 4, 3, true, 17, false, 18, 19}}},
     {"2 (half step)", "100", "700", "Fast Decay", "36 clocks", "Coil Short HS", "-64", "Phase A and B", "Unknown",
      "TBD", "Yes", "17", "18", "19"},
     {{"enable_status_led", nullptr}, {"set_speed_ramping", {{"acceleration", 0}, {"deacceleration", 7}}}},
     {{"combo_step_resolution",
       "1 (full step)",
       {{"set_step_configuration", {{"step_resolution", 8}, {"interpolation", false}}}}},
      {"combo_current_down_step_width",
       "32",
       {{"set_coolstep_configuration",
         {{"minimum_stallguard_value", 1},
          {"maximum_stallguard_value", 2},
          {"current_up_step_width", 3},
          {"current_down_step_width", 0},
          {"minimum_current", 1},
          {"stallguard_threshold_value", -64},
          {"stallguard_mode", 1}}}}},
      {"spin_synchronize_phase_frequency",
       6,
       {{"set_misc_configuration",
         {{"disable_short_to_ground_protection", true}, {"synchronize_phase_frequency", 6}}}}}}},
    {"silent_stepper_v2",
     {{"get_max_velocity", 0},
      {"get_speed_ramping", {0, 0}},
      {"get_input_voltage", 24100},
      {"get_gpio_action", 16 + 4},
      {"get_gpio_configuration", {70, 80}},
      {"get_gpio_state", {false, true}}},
     {"24.1V", "Low", "High", "Full Brake", "70ms", "80"},
     {},
     {{"check_enable_stepper_motor", true, {{"set_enabled", true}}},
      {"combo_gpio_1_action_falling_edge", "Normal Stop", {{"set_gpio_action", {{"channel", 1}, {"action", 6}}}}},
      {"spin_gpio_1_debounce",
       71,
       {{"set_gpio_configuration", {{"channel", 1}, {"debounce", 71}, {"stop_deceleration", 80}}}}}}},
    // The LED settings are written back. Edge callbacks that other programs have enabled for the inputs are preserved.
    {"performance_dc",
     {{"get_motion", {5000, 6001}},
      {"get_gpio_action", 16 + 4 + 1},
      {"get_gpio_configuration", {70, 80}},
      {"get_error_led_config", 9},
      {"get_cw_led_config", 4},
      {"get_power_statistics", {950, 999, -5}}},
     {"-0.5°C", "950mV", "999mA", "6001", "Full Brake", "No Action"},
     {{"set_cw_led_config", 4},
      {"set_ccw_led_config", 3},
      {"set_gpio_led_config", {{"channel", 0}, {"config", 3}}},
      {"set_gpio_led_config", {{"channel", 1}, {"config", 3}}}},
     {{"combo_gpio_0_action_falling_edge",
       "Normal Stop",
       {{"set_gpio_action", {{"channel", 0}, {"action", 16 + 4 + 2}}}}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Motors, TabCases, testing::ValuesIn(CASES), tab_case_name);

namespace {

class MotorTab : public testing::Test {
protected:
    void open(const std::string &kind) {
        device = &bench.simulator.plug(kind, "abc");
        tab = bench.open("abc");
        bench.finish_calls();
        take_written();
    }

    template <class W> W *find(const QString &name) const { return tab->findChild<W *>(name); }

    std::vector<Call> take_written() {
        bench.finish_calls();
        return bench.take_written(*device);
    }

    // Returns the text of the open message, or "none".
    QString message() const {
        const auto *message = tab->findChild<QErrorMessage *>();
        return message->isVisible() ? message->findChild<QTextEdit *>()->toPlainText() : "none";
    }
    bool shows_message(const QString &text) const {
        return bench.wait_for([&] { return message() == text; });
    }

    bool is_velocity(int velocity) const {
        return bench.wait_for(
            [&] { return find<QLabel>("label_current_velocity")->text().startsWith(QString("%1 (").arg(velocity)); });
    }

    TabBench bench;
    SimulatedDevice *device = nullptr;
    PluginBase *tab = nullptr;
};

} // namespace

TEST_F(MotorTab, DcMotorRunsUpBrakesAndStartsAgain) {
    open("dc");
    make_change(tab, {"spin_acceleration", 60000});
    make_change(tab, {"check_enable_dc_motor", true});
    make_change(tab, {"slider_velocity", -10000});
    EXPECT_TRUE(is_velocity(-10000));
    EXPECT_EQ(find<SpeedoMeter>({})->accessibleDescription(), "Backward");
    find<QPushButton>("button_full_brake")->click();
    EXPECT_TRUE(is_velocity(0));
    take_written();

    // Enter sends the velocity again, although it hasn't changed.
    auto *velocity = find<QSpinBox>("spin_velocity");
    QTest::keyClick(velocity, Qt::Key_Return);
    EXPECT_THAT(take_written(), ElementsAre(Call("set_velocity", -10000)));
    EXPECT_TRUE(is_velocity(-10000));
}

TEST_F(MotorTab, StandsStillAfterABrakeWhileAVelocityWasTyped) {
    open("dc_v2");
    auto *velocity = find<QSpinBox>("spin_velocity");
    velocity->setFocus();
    ASSERT_TRUE(bench.wait_for([&] { return velocity->hasFocus(); }));
    velocity->selectAll();
    QTest::keyClicks(velocity, "20000");
    find<QPushButton>("button_full_brake")->click(); // as by a shortcut, which doesn't move the focus
    EXPECT_THAT(take_written(), ElementsAre(Call("set_velocity", 20000), Call("full_brake", nullptr)));
    EXPECT_EQ(velocity->value(), 0);
    tab->setFocus();
    EXPECT_THAT(take_written(), IsEmpty());
}

TEST_F(MotorTab, ReportsEachOverloadOfTheDriverOnce) {
    open("dc");
    make_change(tab, {"check_enable_dc_motor", true});
    EXPECT_THAT(take_written(), ElementsAre(Call("enable", nullptr)));
    device->set("get_current_consumption", 9000);
    EXPECT_TRUE(shows_message("Emergency Shutdown: Short-Circuit or Over-Temperature"));
    EXPECT_TRUE(bench.wait_for([&] { return !find<QCheckBox>("check_enable_dc_motor")->isChecked(); }));
    device->set("get_external_input_voltage", 5432);
    bench.finish_calls();
    EXPECT_EQ(message(), "Emergency Shutdown: Short-Circuit or Over-Temperature") << "one message at a time";

    tab->findChild<QErrorMessage *>()->close();
    device->set("get_external_input_voltage", 5321);
    EXPECT_TRUE(shows_message("Under Voltage: Output Voltage of 5.3V is below minimum voltage of 6V"));
}

TEST_F(MotorTab, AsksForAValueThatBeginsWithTheDevices) {
    open("dc");
    auto *button = find<QToolButton>("button_minimum_motor_voltage");
    const auto open_dialog = [&] {
        button->click();
        return tab->findChild<QInputDialog *>();
    };
    QPointer<QInputDialog> dialog = open_dialog();
    EXPECT_EQ(dialog->intMinimum(), 5000);
    dialog->accept();
    EXPECT_THAT(take_written(), IsEmpty()) << "the device hasn't reported its value yet";

    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    dialog = open_dialog();
    EXPECT_TRUE(bench.wait_for([&] { return dialog->intValue() == 6000; }));
    dialog->setIntValue(6100);
    dialog->accept();
    EXPECT_THAT(take_written(), ElementsAre(Call("set_minimum_voltage", 6100)));
    expect_shown(tab, {"6.1V"});
}

TEST_F(MotorTab, TakesTheValueThatIsTyped) {
    open("dc");
    device->set("get_minimum_voltage", 12'000);
    for (const bool is_late : {false, true}) {
        device->misbehave({.delay = is_late ? 200ms : 0ms}, "get_minimum_voltage");
        find<QToolButton>("button_minimum_motor_voltage")->click();
        const QPointer<QInputDialog> dialog = tab->findChild<QInputDialog *>();
        auto *spin = dialog->findChild<QSpinBox *>();
        if (is_late)
            QTest::keyClicks(spin, "6");
        else
            EXPECT_TRUE(bench.wait_for([&] { return dialog->intValue() == 12'000; }));
        bench.finish_calls();
        QTest::keyClicks(spin, is_late ? "000" : "6000");
        dialog->accept();
        EXPECT_THAT(take_written(), ElementsAre(Call("set_minimum_voltage", 6000))) << is_late;
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        device->set("get_minimum_voltage", 12'000);
    }
}

TEST_F(MotorTab, StepperMotorTakesOneMoveAtATime) {
    open("stepper");
    const auto usable = [&] {
        std::string names;
        for (const char *name : {"forward", "backward", "stop", "full_brake", "drive_to", "drive_steps"}) {
            if (find<QAbstractButton>(QString("button_") + name)->isEnabled())
                names += std::string(name) + " ";
        }
        return names;
    };
    const std::string all = "forward backward stop full_brake drive_to drive_steps ";
    EXPECT_EQ(usable(), "") << "its driver is off";
    make_change(tab, {"check_enable_stepper_motor", true});
    EXPECT_EQ(usable(), all);

    make_change(tab, {"spin_drive_to", -300});
    bench.tabs.activateWindow();
    auto *go = find<QAbstractButton>("button_drive_to");
    go->setFocus();
    QTest::keyClick(go, Qt::Key_Space);
    EXPECT_TRUE(bench.wait_for([&] { return usable() == "stop full_brake "; }));
    EXPECT_TRUE(find<QAbstractButton>("button_stop")->hasFocus());
    EXPECT_TRUE(bench.wait_for([&] { return usable() == all; })) << "it has arrived";
    expect_shown(tab, {"-300", "0"});

    find<QPushButton>("button_forward")->click();
    EXPECT_TRUE(bench.wait_for([&] { return usable() == "forward backward stop full_brake "; }));
    EXPECT_TRUE(bench.wait_for([&] { return find<SpeedoMeter>({})->get_value() > 0; }));
    make_change(tab, {"check_enable_stepper_motor", false});
    device->callback("CALLBACK_POSITION_REACHED", 5);
    bench.hear_callbacks();
    bench.finish_calls();
    EXPECT_EQ(usable(), "");
    EXPECT_THAT(take_written(), ElementsAre(Call("enable", nullptr), Call("set_target_position", -300),
                                            Call("drive_forward", nullptr), Call("disable", nullptr)));
}

TEST_F(MotorTab, BrakesAtOnceWhileTheDeviceAnswersNothing) {
    open("stepper");
    make_change(tab, {"check_enable_stepper_motor", true});
    bench.finish_calls();
    const size_t answered = device->requests().size();
    device->misbehave({.silent = true});
    ASSERT_TRUE(bench.wait_for([&] { return device->requests().size() > answered; })); // a call is pending now
    find<QPushButton>("button_full_brake")->click();
    EXPECT_NO_THROW(device->wait_for_request("full_brake", 2s)); // before the pending call times out
    device->misbehave({});
}

TEST_F(MotorTab, ShowsAStepModeThatIsReadSlowly) {
    device = &bench.simulator.plug("stepper", "abc");
    device->misbehave({.delay = 600ms}, "get_step_mode"); // also polled every second
    tab = bench.open("abc");
    EXPECT_TRUE(bench.wait_for([&] { return tab->findChild<QComboBox *>("combo_mode")->isEnabled(); }));
}

TEST_F(MotorTab, WarnsBeforeASteppersRectification) {
    open("stepper");
    auto *rectification = find<QCheckBox>("check_enable_synchronous_rectification");
    const auto answer = [&](QMessageBox::StandardButton button) {
        rectification->click();
        auto *box = bench.tabs.findChild<QMessageBox *>();
        ASSERT_TRUE(box);
        EXPECT_FALSE(rectification->isChecked());
        box->button(button)->click();
        delete box;
    };
    answer(QMessageBox::Cancel);
    EXPECT_FALSE(rectification->isChecked());
    EXPECT_FALSE(find<QSpinBox>("spin_decay")->isVisible());
    answer(QMessageBox::Ok);
    EXPECT_TRUE(find<QSpinBox>("spin_decay")->isVisible());
    EXPECT_THAT(take_written(), ElementsAre(Call("set_sync_rect", false), Call("set_sync_rect", true)));
}

TEST_F(MotorTab, AnInputStopsTheMotor) {
    open("silent_stepper_v2");
    make_change(tab, {"check_enable_stepper_motor", true});
    make_change(tab, {"combo_gpio_0_action_rising_edge", "Full Brake"});
    find<QPushButton>("button_forward")->click();
    auto *dial = find<SpeedoMeter>({});
    EXPECT_TRUE(bench.wait_for([&] { return dial->get_value() > 100; }));
    device->set("get_gpio_state", {true, false});
    EXPECT_TRUE(bench.wait_for([&] { return dial->get_value() == 0; }));
}

TEST(SpeedoMeter, TakesTheScaleThatSufficesAndNamesTheDirection) {
    SpeedoMeter shown({{5000, 500}, {65535, 10000}}), fresh({{5000, 500}, {65535, 10000}});
    const auto looks_alike = [&] { return shown.grab().toImage() == fresh.grab().toImage(); };
    shown.resize(300, 300);
    fresh.resize(300, 300);
    shown.set_velocity(5001);
    EXPECT_EQ(shown.get_value(), 5001);
    fresh.set_velocity(5000);
    shown.set_velocity(5000);
    EXPECT_TRUE(looks_alike()) << "the short scale comes back";

    SpeedoMeter dc({{32767, 5000}}, "Forward", "Backward");
    dc.set_velocity(-20000);
    EXPECT_EQ(dc.accessibleDescription(), "Backward");
    dc.set_velocity(20000);
    EXPECT_EQ(dc.accessibleDescription(), "Forward");
    dc.set_velocity(-32768);
    EXPECT_EQ(dc.get_value(), 32767);
}
