#include "tests/plugin_system/tab_cases.h"

#include <QErrorMessage>
#include <QInputDialog>
#include <QTextEdit>
#include <QToolButton>

#include "plugin_system/plugins/servo/servo_demo.h"
#include "plugin_system/plugins/servo/servo_status_grid.h"

using servo::ColorBar;
using servo::PositionKnob;
using servo::ServoDemo;
using testing::ElementsAre;
using testing::IsEmpty;
using Call = TabBench::Call;

namespace {

Call servo_call(const std::string &function, int output, const json &values) {
    json arguments = {{"servo_num", output}};
    arguments.update(values);
    return {function, arguments};
}

Call servo_v2_call(const std::string &function, int output, const json &values) {
    json arguments = {{"servo_channel", output}};
    arguments.update(values);
    return {function, arguments};
}

const TabCase CASES[] = {
    // The sliders and the check box write back the values that were read, the other fields don't.
    {"servo",
     {{"get_position", 1000},
      {"get_velocity", 5000},
      {"get_acceleration", 6000},
      {"get_period", 20000},
      {"is_enabled", true},
      {"get_degree", {-4500, 4600}},
      {"get_pulse_width", {900, 2100}},
      {"get_servo_current", 1234},
      {"get_stack_input_voltage", 12340},
      {"get_external_input_voltage", 0},
      {"get_output_voltage", 7400},
      {"get_minimum_voltage", 6000}},
     {"1000", "5000", "6000", "20000", "-4500", "4600", "900", "2100", "1234mA", "12.3V", "0V", "7.4V", "6V", "On"},
     {servo_call("set_position", 0, {{"position", 1000}}),
      servo_call("set_velocity", 0, {{"velocity", 5000}}),
      servo_call("set_acceleration", 0, {{"acceleration", 6000}}),
      servo_call("set_period", 0, {{"period", 20000}}),
      {"enable", 0}},
     {{"slider_position", -700, {servo_call("set_position", 0, {{"position", -700}})}},
      {"combo_servo", "Servo 6", {servo_call("set_position", 6, {{"position", 1000}})}},
      {"spin_velocity", 65535, {servo_call("set_velocity", 6, {{"velocity", 65535}})}},
      {"spin_pulse_width_max", 2200, {servo_call("set_pulse_width", 6, {{"min", 900}, {"max", 2200}})}},
      {"check_enable", false, {{"disable", 6}}}}},
    {"servo_v2",
     {{"get_position", 1000},
      {"get_motion_configuration", {5000, 6000, 600000}},
      {"get_period", 20000},
      {"get_enabled", true},
      {"get_degree", {-4500, 4600}},
      {"get_pulse_width", {900, 2100}},
      {"get_servo_current", 150},
      {"get_input_voltage", 7449}},
     {"1000", "5000", "6000", "500000", "20000", "-4500", "4600", "900", "2100", "150mA", "7.4V", "On"},
     {},
     {{"combo_servo", "Servo 9", {}},
      {"spin_velocity",
       7000,
       {servo_v2_call("set_motion_configuration", 9,
                      {{"velocity", 7000}, {"acceleration", 6000}, {"deceleration", 600000}})}},
      {"spin_period", 1000000, {servo_v2_call("set_period", 9, {{"period", 1000000}})}},
      {"check_enable", false, {servo_v2_call("set_enable", 9, {{"enable", false}})}},
      {"combo_servo", "All Servos", {}, {"1500mA"}},
      {"slider_position", 4600, {servo_v2_call("set_position", 65535, {{"position", 4600}})}}}},
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Servos, TabCases, testing::ValuesIn(CASES), tab_case_name);

namespace {

class ServoTab : public testing::Test {
protected:
    void open(const std::string &kind) {
        device = &bench.simulator.plug(kind, "abc");
        tab = bench.open("abc");
        take_written();
    }

    std::vector<Call> take_written() {
        bench.finish_calls();
        return bench.take_written(*device);
    }

    void change(const std::string &control, const json &value) { make_change(tab, {control, value}); }
    void type(const QString &spin, const QString &keys) const {
        find<QSpinBox>(spin)->selectAll();
        QTest::keyClicks(find<QSpinBox>(spin), keys);
    }
    template <class W> W *find(const QString &name) const { return tab->findChild<W *>(name); }
    int position() const { return find<QSpinBox>("spin_position")->value(); }

    TabBench bench;
    SimulatedDevice *device = nullptr;
    PluginBase *tab = nullptr;
};

} // namespace

TEST_F(ServoTab, ServosTurnToTheirPositionsAndTheGridShowsIt) {
    for (const std::string kind : {"servo", "servo_v2"}) {
        SCOPED_TRACE(kind);
        open(kind);
        change("combo_servo", "Servo 2");
        take_written();
        change("check_enable", true);
        change("slider_position", 2000);
        const auto *knob = find<PositionKnob>("widget_pos_2");
        EXPECT_TRUE(bench.wait_for([&] { return knob->get_value() > 0 && knob->get_value() < 20; }));
        EXPECT_TRUE(bench.wait_for([&] { return knob->get_value() == 20; }));
        EXPECT_EQ(find<QLabel>("label_ena_2")->text(), "On");
        EXPECT_EQ(find<QLabel>("label_ena_1")->text(), "Off");
        bench.close("abc");
        bench.simulator.unplug("abc");
    }
}

TEST_F(ServoTab, AllServosHaveNoSettingsToReadAndStartSwitchedOff) {
    open("servo");
    change("combo_servo", "All Servos");
    EXPECT_THAT(take_written(), IsEmpty());
    change("check_enable", true);
    change("spin_position", 500);
    EXPECT_THAT(take_written(), ElementsAre(Call("enable", 255), servo_call("set_position", 255, {{"position", 500}})));
    EXPECT_EQ(device->get("is_enabled", 6), true);

    change("combo_servo", "Servo 1");
    EXPECT_THAT(take_written(), IsEmpty()) << "the controls have these values already";
    const size_t reads = device->requests("get_position").size();
    change("combo_servo", "All Servos");
    EXPECT_THAT(take_written(), ElementsAre(Call("disable", 255)));
    EXPECT_EQ(device->requests("get_position").size(), reads);
    emit find<QSpinBox>("spin_pulse_width_min")->editingFinished();
    EXPECT_THAT(take_written(), ElementsAre(servo_call("set_pulse_width", 255, {{"min", 1000}, {"max", 2000}})))
        << "the other outputs may have other limits";
    emit find<QSpinBox>("spin_position")->editingFinished();
    EXPECT_THAT(take_written(), IsEmpty()) << "leaving the unchanged position with Tab";
}

TEST_F(ServoTab, SelectingAnOutputMovesItIntoTheShownLimits) {
    open("servo");
    device->set("get_degree", {0, 18000}, 3);
    device->set("get_position", 15000, 3);
    change("combo_servo", "Servo 3");
    EXPECT_THAT(take_written(), ElementsAre(servo_call("set_position", 3, {{"position", 9000}})));
    EXPECT_EQ(position(), 9000);
    change("combo_servo", "Servo 4");
    EXPECT_THAT(take_written(), ElementsAre(servo_call("set_position", 4, {{"position", 0}})));
}

TEST_F(ServoTab, SelectingAnOutputOfTheSecondGenerationDoesNotMoveIt) {
    open("servo_v2");
    device->set("get_degree", {0, 18000}, 3);
    device->set("get_position", 15000, 3);
    change("combo_servo", "Servo 3");
    EXPECT_THAT(take_written(), IsEmpty());
    EXPECT_EQ(position(), 15000);
    change("combo_servo", "Servo 4");
    EXPECT_THAT(take_written(), IsEmpty());
    EXPECT_EQ(position(), 0);
}

TEST_F(ServoTab, ValidLimitsAreWrittenAfterTheClampedPosition) {
    open("servo");
    change("spin_degree_min", 10000);
    EXPECT_THAT(take_written(), IsEmpty()) << "the maximum is still 9000";
    EXPECT_EQ(position(), 0);
    change("spin_degree_max", 18000);
    EXPECT_THAT(take_written(), ElementsAre(servo_call("set_position", 0, {{"position", 10000}}),
                                            servo_call("set_degree", 0, {{"min", 10000}, {"max", 18000}})));
    change("spin_pulse_width_min", 2000);
    EXPECT_THAT(take_written(), IsEmpty());

    change("combo_servo", "All Servos");
    change("spin_degree_max", 20000);
    EXPECT_THAT(take_written(), ElementsAre(servo_call("set_degree", 255, {{"min", 10000}, {"max", 20000}})));
    for (auto *knob : tab->findChildren<PositionKnob *>()) {
        knob->set_value(1000);
        EXPECT_EQ(knob->get_value(), 200);
    }
}

TEST_F(ServoTab, AnUnfinishedPositionIsNotWritten) {
    open("servo");
    tab->stop_plugin();
    device->set("get_degree", {500, 9000}, 0);
    device->misbehave({.delay = 20ms});
    tab->start_plugin();
    type("spin_position", "9"); // the new limits haven't been read yet, and lie above it
    EXPECT_THAT(take_written(), IsEmpty());
    QTest::keyClicks(find<QSpinBox>("spin_position"), "00\r");
    EXPECT_THAT(take_written(), ElementsAre(servo_call("set_position", 0, {{"position", 900}})));

    type("spin_degree_min", "40");
    tab->pause_plugin();
    emit find<QSpinBox>("spin_degree_min")->editingFinished(); // a lost connection takes the focus away
    tab->resume_plugin();
    EXPECT_THAT(take_written(), IsEmpty());
    EXPECT_EQ(find<QSpinBox>("spin_degree_min")->value(), 500);
}

TEST_F(ServoTab, APositionOutsideOfLaterLimitsMovesNothing) {
    open("servo_v2");
    tab->stop_plugin();
    device->set("get_degree", {10000, 18000}, 0);
    device->set("get_position", 15000, 0);
    device->misbehave({.delay = 100ms}, "get_degree");
    tab->start_plugin();
    ASSERT_TRUE(bench.wait_for([&] { return position() == 9000; })); // the limits are still the old ones
    type("spin_position", "12");
    ASSERT_TRUE(bench.wait_for([&] { return find<QSpinBox>("spin_position")->minimum() == 10000; }));
    QFocusEvent leave(QEvent::FocusOut, Qt::TabFocusReason);
    QCoreApplication::sendEvent(find<QSpinBox>("spin_position"), &leave);
    EXPECT_THAT(take_written(), IsEmpty());
    EXPECT_EQ(position(), 15000);
}

TEST_F(ServoTab, ThePreviousServosLimitsDoNotCutOffAPosition) {
    open("servo_v2");
    device->set("get_degree", {0, 18000}, 3);
    device->misbehave({.delay = 100ms}, "get_degree");
    change("combo_servo", "Servo 3");
    ASSERT_TRUE(bench.wait_for([&] { return find<QSpinBox>("spin_position")->isEnabled(); }));
    type("spin_position", "15000\r");
    EXPECT_THAT(take_written(), ElementsAre(servo_v2_call("set_position", 3, {{"position", 15000}})));
    change("combo_servo", "Servo 4");
    change("combo_servo", "All Servos");
    EXPECT_TRUE(find<QSpinBox>("spin_position")->isEnabled());
}

TEST_F(ServoTab, LimitsThatAreEnteredBeforeTheAnswerStay) {
    open("servo");
    tab->stop_plugin();
    device->misbehave({.delay = 100ms}, "get_pulse_width");
    tab->start_plugin();
    type("spin_pulse_width_min", "2200\r"); // held back until the maximum is above it
    EXPECT_THAT(take_written(), IsEmpty());
    type("spin_pulse_width_max", "2400\r");
    EXPECT_THAT(take_written(), ElementsAre(servo_call("set_pulse_width", 0, {{"min", 2200}, {"max", 2400}})));
}

TEST_F(ServoTab, LimitsThatAreEnteredWhileTheTabWaitsForItsModuleMoveTheServo) {
    open("servo_v2");
    tab->stop_plugin();
    device->misbehave({.delay = 100ms}, "get_bootloader_mode");
    tab->start_plugin();
    change("spin_degree_min", 1000);
    EXPECT_FALSE(tab->is_started());
    ASSERT_TRUE(bench.wait_for([&] { return tab->is_started(); }));
    EXPECT_THAT(take_written(), ElementsAre(servo_v2_call("set_position", 0, {{"position", 1000}}),
                                            servo_v2_call("set_degree", 0, {{"min", 1000}, {"max", 9000}})));
    EXPECT_EQ(position(), 1000);
}

TEST_F(ServoTab, QueuedWritesGoToTheOutputThatWasSelectedThen) {
    open("servo_v2");
    device->set("get_position", 700, 5);
    device->misbehave({.delay = 300ms}, "get_period");
    change("combo_servo", "Servo 5");
    EXPECT_TRUE(bench.wait_for([&] { return position() == 700; })); // the period hasn't been read yet
    EXPECT_FALSE(find<QSpinBox>("spin_period")->isEnabled());
    change("spin_position", 800);
    change("combo_servo", "Servo 6");
    change("combo_servo", "All Servos");
    change("spin_position", 900);
    EXPECT_THAT(take_written(), ElementsAre(servo_v2_call("set_position", 5, {{"position", 800}}),
                                            servo_v2_call("set_position", 65535, {{"position", 900}})));
    EXPECT_EQ(position(), 900) << "the answer for output 6 comes too late";
}

TEST_F(ServoTab, FailedReadsKeepTheLastValues) {
    open("servo");
    expect_shown(tab, {"12V"});
    const int errors = tab->error_count();
    device->misbehave({.error_code = 3}, "get_output_voltage");
    device->set("get_servo_current", 77);
    expect_shown(tab, {"77mA", "12V", "5V"});
    EXPECT_EQ(tab->error_count(), errors);
}

TEST_F(ServoTab, AsksForItsVoltagesAndWarnsOfALowOne) {
    open("servo");
    const struct {
        QString button;
        int minimum, maximum;
        std::string setter;
    } dialogs[] = {{"button_minimum_voltage", 5000, 65535, "set_minimum_voltage"},
                   {"button_output_voltage", 2000, 9000, "set_output_voltage"}};
    for (const auto &[button, minimum, maximum, setter] : dialogs) {
        find<QToolButton>(button)->click();
        auto *dialog = tab->findChild<QInputDialog *>();
        EXPECT_EQ(dialog->windowTitle(), "Servo Quorb");
        EXPECT_EQ(dialog->intMinimum(), minimum);
        EXPECT_EQ(dialog->intMaximum(), maximum);
        dialog->setIntValue(6500);
        dialog->accept();
        delete dialog;
        EXPECT_THAT(take_written(), ElementsAre(Call(setter, 6500)));
    }
    expect_shown(tab, {"6.5V"});
    device->set("get_external_input_voltage", 6321);
    const auto *message = tab->findChild<QErrorMessage *>();
    EXPECT_TRUE(bench.wait_for([&] { return message->isVisible(); }));
    EXPECT_EQ(message->findChild<QTextEdit *>()->toPlainText(),
              "Under Voltage: Output Voltage of 6.3V is below minimum voltage of 6.5V");
}

TEST_F(ServoTab, TheDemoStopsWithTheTabAndCanBeContinued) {
    open("servo");
    auto *button = find<QPushButton>("button_start_test");
    button->click();
    EXPECT_EQ(button->text(), "Stop Test");
    const auto moves = [&] { return device->requests("set_position").size(); };
    EXPECT_TRUE(bench.wait_for([&] { return moves() == 7; }));
    EXPECT_EQ(device->get("get_position", 6), 9000);
    QTest::mouseDClick(button, Qt::LeftButton); // only the second half of a double click
    QTest::mouseRelease(button, Qt::LeftButton);
    EXPECT_EQ(button->text(), "Stop Test");

    tab->stop_plugin();
    EXPECT_EQ(button->text(), "Start Test");
    tab->start_plugin();
    button->click();
    EXPECT_TRUE(bench.wait_for([&] { return device->get("get_position", 6) == -9000; })) << "the second step";
}

TEST(ServoDemo, SweepsFasterAndFasterAndMovesAtRandom) {
    QRandomGenerator random(1);
    const auto check = [&](int number, int acceleration, int velocity, int position, int pause_ms) {
        const ServoDemo::Step step = ServoDemo::make_step(number, random);
        EXPECT_EQ(step.moves.size(), 7u);
        EXPECT_EQ(step.pause_ms, pause_ms);
        for (const ServoDemo::Move &move : step.moves) {
            EXPECT_TRUE(move.enabled);
            EXPECT_EQ(move.acceleration, acceleration);
            EXPECT_EQ(move.velocity, velocity);
            EXPECT_EQ(move.position, position);
        }
    };
    check(0, 65535, 65535, 9000, 2000);
    check(1, 65535, 65535, -9000, 2000);
    check(2, 65535, 0, -9000, 100);
    check(3, 65535, 3640, -8000, 100);
    check(20, 65535, 65535, 9000, 1100);
    check(21, 100, 65535, -9000, 3000);

    int enabled = 0;
    for (int i = 0; i < 100; ++i) {
        for (const ServoDemo::Move &move : ServoDemo::make_step(ServoDemo::STEPS - 1, random).moves) {
            enabled += move.enabled;
            EXPECT_LE(std::abs(move.position), 9000);
        }
    }
    EXPECT_GT(enabled, 250);
    EXPECT_LT(enabled, 450);
}

TEST(ColorBar, IsFilledFromItsEndInColoursThatFollowTheHue) {
    const auto paint = [](ColorBar &bar) {
        QImage image(bar.size(), QImage::Format_RGB32);
        image.fill(Qt::white);
        bar.render(&image, {}, {}, {});
        return image;
    };
    ColorBar upright(Qt::Vertical), lying(Qt::Horizontal);
    upright.resize(3, 30);
    lying.resize(30, 3);
    for (ColorBar *bar : {&upright, &lying}) {
        bar->color();
        bar->set_height(55);
    }
    const QImage image = paint(upright);
    EXPECT_EQ(image.pixelColor(1, 13), Qt::white);
    EXPECT_EQ(image.pixelColor(1, 14).hue(), 56);
    EXPECT_EQ(image.pixelColor(1, 29).hue(), 116);
    EXPECT_EQ(paint(lying).pixelColor(14, 1), image.pixelColor(1, 14));

    upright.set_height(-5);
    EXPECT_EQ(paint(upright).pixelColor(1, 29), Qt::white);
    upright.set_height(300);
    EXPECT_EQ(paint(upright).pixelColor(1, 0), Qt::red);
    upright.grey();
    EXPECT_EQ(paint(upright).pixelColor(1, 0), Qt::gray);
    EXPECT_LT(paint(upright).pixelColor(1, 29).value(), 10);
}
