#include <gmock/gmock.h>

#include <QComboBox>
#include <QSlider>
#include <QSpinBox>

#include "bindings/quorblet_hall_effect.h"
#include "bindings/quorblet_temperature_v2.h"
#include "plugin_system/parts/measuring_panel.h"
#include "plugin_system/parts/tab_dialog.h"
#include "tests/support/tab_bench.h"

using testing::ElementsAre;
using testing::IsEmpty;
using Call = TabBench::Call;

namespace {

struct HallEffect {
    HallEffect() { device.set("get_edge_count_config", {{"edge_type", 1}, {"debounce", 50}}); }

    void open() {
        tab = bench.open("abc");
        edge_type = tab->findChild<QComboBox *>("combo_edge_type");
        debounce = tab->findChild<QSpinBox *>("spin_debounce_period_ms");
    }

    // Opens the tab again. Its controls show the old values until the new ones have been read.
    void reopen_slowly(int new_edge_type, int new_debounce) {
        bench.finish_calls();
        tab->stop_plugin();
        device.set("get_edge_count_config", {{"edge_type", new_edge_type}, {"debounce", new_debounce}});
        device.misbehave({.delay = 100ms}, "get_edge_count_config");
        tab->start_plugin();
    }

    Call configured(int edge_type, int debounce) {
        return {"set_edge_count_config", {{"edge_type", edge_type}, {"debounce", debounce}}};
    }

    std::vector<Call> take_written() {
        bench.finish_calls();
        return bench.take_written(device);
    }

    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug<QuorbletHallEffect>("abc");
    PluginBase *tab = nullptr;
    QComboBox *edge_type = nullptr;
    QSpinBox *debounce = nullptr;
};

} // namespace

TEST(Settings, NothingIsWrittenBeforeTheFirstRead) {
    HallEffect hall;
    hall.device.misbehave({.error_code = 3}, "get_edge_count_config");
    hall.open();
    hall.bench.finish_calls();
    EXPECT_FALSE(hall.edge_type->isEnabled());
    hall.edge_type->setCurrentIndex(2);
    EXPECT_THAT(hall.take_written(), IsEmpty()) << "would write the form's debounce period";

    // The failed read is retried.
    hall.device.misbehave({}, "get_edge_count_config");
    EXPECT_TRUE(hall.bench.wait_for([&] { return hall.edge_type->isEnabled(); }));
    EXPECT_EQ(hall.debounce->value(), 50);
    EXPECT_THAT(hall.take_written(), IsEmpty());
}

TEST(Settings, ReadsAreNotRetriedInTheBootloader) {
    TabBench bench;
    auto &device = bench.simulator.plug<QuorbletTemperatureV2>("abc");
    device.misbehave({.error_code = 3}, "get_heater_configuration");
    const PluginBase *tab = bench.open("abc");
    device.set("get_bootloader_mode", QuorbletTemperatureV2::BOOTLOADER_MODE_BOOTLOADER);
    ASSERT_TRUE(bench.wait_for([&] { return !tab->is_started(); }));
    bench.finish_calls();
    const size_t asked = device.requests("get_heater_configuration").size();
    const size_t polled = device.requests("get_bootloader_mode").size();
    // Both the polling period and the delay before a retry are one second.
    ASSERT_TRUE(bench.wait_for([&] { return device.requests("get_bootloader_mode").size() == polled + 2; }));
    EXPECT_EQ(device.requests("get_heater_configuration").size(), asked);
}

TEST(Settings, OnlyChangesAreWritten) {
    HallEffect hall;
    hall.device.set("get_edge_count_config", {{"edge_type", 7}, {"debounce", 50}}); // a type from newer firmware
    hall.open();
    hall.bench.finish_calls();
    EXPECT_EQ(hall.edge_type->currentIndex(), -1);
    emit hall.debounce->editingFinished(); // as when Tab leaves the field
    EXPECT_THAT(hall.take_written(), IsEmpty());
    hall.debounce->setValue(51);
    emit hall.debounce->editingFinished();
    emit hall.debounce->editingFinished();
    EXPECT_THAT(hall.take_written(), ElementsAre(hall.configured(7, 51))) << "a value without an item is preserved";
}

TEST(Settings, AnswersDoNotReplaceATypedNumber) {
    HallEffect hall;
    hall.open();
    hall.reopen_slowly(2, 60);
    hall.debounce->selectAll();
    QTest::keyClicks(hall.debounce, "12");
    EXPECT_TRUE(hall.bench.wait_for([&] { return hall.edge_type->currentIndex() == 2; }));
    QTest::keyClicks(hall.debounce, "3\r");
    EXPECT_THAT(hall.take_written(), ElementsAre(hall.configured(2, 123)));
}

TEST(Settings, LeavingAnEmptyFieldKeepsTheValueThatWasReadMeanwhile) {
    HallEffect hall;
    hall.open();
    hall.reopen_slowly(2, 60);
    hall.debounce->selectAll();
    QTest::keyClick(hall.debounce, Qt::Key_Backspace);
    EXPECT_TRUE(hall.bench.wait_for([&] { return hall.edge_type->currentIndex() == 2; }));
    EXPECT_EQ(hall.debounce->text(), "");
    QTest::keyClick(hall.debounce, Qt::Key_Return);
    EXPECT_THAT(hall.take_written(), IsEmpty());
    EXPECT_EQ(hall.debounce->value(), 60);
}

TEST(Settings, ADeletedDigitIsNotWritten) {
    HallEffect hall;
    hall.open();
    hall.bench.finish_calls();
    hall.debounce->selectAll();
    QTest::keyClicks(hall.debounce, "5");
    QTest::keyClick(hall.debounce, Qt::Key_Backspace);
    EXPECT_EQ(hall.debounce->text(), "");
    QTest::keyClick(hall.debounce, Qt::Key_Return);
    EXPECT_THAT(hall.take_written(), IsEmpty());
    EXPECT_EQ(hall.debounce->value(), 50);
}

TEST(Settings, ADeletedDigitDoesNotChangeASlider) {
    TabBench bench;
    SimulatedDevice &motor = bench.simulator.plug("dc_v2", "abc");
    motor.set("get_velocity", 10000);
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    auto *velocity = tab->findChild<QSpinBox *>("spin_velocity");
    velocity->selectAll();
    QTest::keyClicks(velocity, "5");
    QTest::keyClick(velocity, Qt::Key_Backspace);
    QTest::keyClick(velocity, Qt::Key_Return);
    EXPECT_EQ(bench.next_request(motor, "set_velocity"), 10000) << "Enter repeats the command";
}

TEST(Settings, ArrowKeysStepFromATypedNumber) {
    HallEffect hall;
    hall.device.set("get_edge_count_config", {{"edge_type", 1}, {"debounce", 0}});
    hall.open();
    hall.bench.finish_calls();
    hall.debounce->selectAll();
    QTest::keyClicks(hall.debounce, "50");
    QTest::keyClick(hall.debounce, Qt::Key_Down);
    QTest::keyClick(hall.debounce, Qt::Key_Return);
    EXPECT_THAT(hall.take_written(), ElementsAre(hall.configured(1, 49))) << "0 can't be decreased, but 50 can";
}

TEST(Settings, EditsCountBeforeTheBootloaderModeIsRead) {
    TabBench bench;
    auto &device = bench.simulator.plug<QuorbletTemperatureV2>("abc");
    PluginBase *tab = bench.open("abc");
    auto *heater = tab->findChild<QAbstractButton *>("check_enable_heater");
    ASSERT_TRUE(bench.wait_for([&] { return heater->isEnabled(); }));
    tab->stop_plugin();
    device.misbehave({.delay = 100ms}, "get_bootloader_mode");
    bench.take_written(device);
    tab->start_plugin();
    heater->click();
    EXPECT_FALSE(tab->is_started());
    ASSERT_TRUE(bench.wait_for([&] { return tab->is_started(); }));
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(device), ElementsAre(Call("set_heater_configuration", 1)));
    EXPECT_TRUE(heater->isChecked());
}

TEST(Settings, ALostConnectionDropsATypedNumber) {
    HallEffect hall;
    hall.open();
    hall.bench.finish_calls();
    hall.debounce->setFocus();
    ASSERT_TRUE(hall.bench.wait_for([&] { return hall.debounce->hasFocus(); }));
    hall.debounce->selectAll();
    QTest::keyClicks(hall.debounce, "12");
    hall.tab->pause_plugin();
    hall.bench.tabs.setCurrentIndex(0); // takes the focus away
    EXPECT_FALSE(hall.debounce->hasFocus());
    hall.tab->resume_plugin();
    EXPECT_THAT(hall.take_written(), IsEmpty());
    EXPECT_EQ(hall.debounce->value(), 50);
}

TEST(Settings, ClosingADetachedTabWritesATypedNumber) {
    HallEffect hall;
    hall.open();
    hall.bench.finish_calls();
    TabWindow &window = *hall.tab->device_info()->tab_window;
    window.untab();
    window.toplevel_window()->activateWindow();
    hall.debounce->setFocus();
    ASSERT_TRUE(hall.bench.wait_for([&] { return hall.debounce->hasFocus(); }));
    hall.debounce->selectAll();
    QTest::keyClicks(hall.debounce, "12");
    window.toplevel_window()->close();
    EXPECT_THAT(hall.take_written(), ElementsAre(hall.configured(1, 12)));
}

TEST(Settings, AFailedWriteIsRetriedWhenEditingEndsAgain) {
    HallEffect hall;
    hall.open();
    hall.bench.finish_calls();
    hall.tab->api_device()->set_response_expected_all(true);
    hall.device.misbehave({.error_code = 3}, "set_edge_count_config");
    hall.debounce->setValue(51);
    emit hall.debounce->editingFinished();
    hall.take_written();
    hall.device.misbehave({}, "set_edge_count_config");
    emit hall.debounce->editingFinished();
    EXPECT_THAT(hall.take_written(), ElementsAre(hall.configured(1, 51)));
}

TEST(Settings, ASilentDeviceGetsOnlyTheNewestValues) {
    HallEffect hall;
    hall.open();
    hall.bench.finish_calls();
    hall.bench.take_written(hall.device);
    hall.device.misbehave({.delay = 2s}, "get_edge_count");
    QTest::mouseClick(hall.tab->findChild<QPushButton *>("button_reset_count"), Qt::LeftButton);

    QElapsedTimer clock;
    clock.start();
    for (const int value : {60, 70, 80}) {
        hall.debounce->setValue(value);
        emit hall.debounce->editingFinished();
    }
    EXPECT_LT(clock.elapsed(), 2000) << "waits for the device";
    const std::vector<Call> written = hall.take_written();
    EXPECT_EQ(written.back(), hall.configured(1, 80));
    EXPECT_LE(written.size(), 2u);
}

TEST(Settings, AnEditDoesNotOvertakeEarlierCommands) {
    TabBench bench;
    SimulatedDevice &motor = bench.simulator.plug("dc_v2", "abc");
    PluginBase *tab = bench.open("abc");
    bench.finish_calls();
    bench.take_written(motor);
    tab->api_device()->set_response_expected_all(true);
    motor.misbehave({.delay = 200ms, .requests = 1}, "set_velocity");
    auto *velocity = tab->findChild<QSlider *>("slider_velocity");
    velocity->setValue(1000);
    ASSERT_EQ(bench.next_request(motor, "set_velocity"), 1000);
    velocity->setValue(2000);
    QTest::mouseClick(tab->findChild<QPushButton *>("button_full_brake"), Qt::LeftButton);
    velocity->setValue(3000);
    velocity->setValue(4000);
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(motor), ElementsAre(Call("set_velocity", 1000), Call("set_velocity", 2000),
                                                       Call("full_brake", nullptr), Call("set_velocity", 4000)));
    EXPECT_EQ(velocity->value(), 4000) << "the brake resets only an earlier velocity";
}

TEST(Settings, ABrakeMakesAPendingAnswerStale) {
    TabBench bench;
    SimulatedDevice &motor = bench.simulator.plug("dc_v2", "abc");
    motor.set("get_velocity", 20000);
    motor.misbehave({.delay = 200ms, .requests = 1}, "get_velocity");
    PluginBase *tab = bench.open("abc");
    ASSERT_TRUE(bench.next_request(motor, "get_velocity"));
    tab->findChild<QPushButton *>("button_full_brake")->click();
    bench.finish_calls();
    EXPECT_EQ(tab->findChild<QSlider *>("slider_velocity")->value(), 0);
}

TEST(Settings, AWidgetIsEnabledUnlessACallerForbidsIt) {
    QSpinBox spin;
    const int device = 0, dialog = 0;
    forbid(&spin, &device, true);
    forbid(&spin, &dialog, true);
    forbid(&spin, &device, false);
    EXPECT_FALSE(spin.isEnabled());
    forbid(&spin, &dialog, false);
    EXPECT_TRUE(spin.isEnabled());
}

// access() passes the fields of a getter to the setter by position, so both must have them in the same order.
TEST(Settings, GettersAndSettersHaveTheSameOrderOfValues) {
    const auto split = [](std::string_view form) {
        return QString::fromUtf8(form.data(), int(form.size())).split(' ', Qt::SkipEmptyParts);
    };
    const auto types = [](const QStringList &fields) {
        QStringList types;
        for (const QString &field : fields)
            types += field.section(':', -1);
        return types;
    };
    int pairs = 0;
    for (const DeviceClass *kind : device_classes()) {
        for (const FunctionInfo &getter : kind->functions) {
            const FunctionInfo *setter = getter.name.starts_with("get_")
                                             ? kind->find_function("set_" + std::string(getter.name.substr(4)))
                                             : nullptr;
            if (!setter)
                continue;
            const QStringList arguments = split(getter.request), values = split(getter.response);
            const QStringList written = split(setter->request);
            if (values.size() < 2 || types(written) != types(arguments + values) ||
                kind->class_name == "QuorbletIO4") // its setter takes a mask of pins, its getter one pin
                continue;
            ++pairs;
            EXPECT_EQ(written, arguments + values) << kind->class_name << " " << getter.name;
        }
    }
    EXPECT_GT(pairs, 100);
}

TEST(TabDialog, DisablesItsButtonAndClosesWithItsTab) {
    HallEffect hall;
    hall.open();
    int clicks = 0, polled = 0;
    QPointer<TabDialog> dialog;
    auto *button = make_dialog_button("Calibration...", [&] {
        dialog = new TabDialog(*hall.tab, "Calibration");
        dialog->poll([] { return 1; }, [&](int) { ++polled; }, 10);
        auto *layout = new QVBoxLayout(dialog);
        auto *remove = new QPushButton("Remove Old Calibration");
        QObject::connect(remove, &QPushButton::clicked, [&] { ++clicks; });
        layout->addWidget(remove);
        layout->addWidget(new QSpinBox);
        return dialog.data();
    });
    (new QVBoxLayout(new QWidget(hall.tab)))->addWidget(button);

    button->click();
    EXPECT_FALSE(button->isEnabled());
    EXPECT_TRUE(hall.bench.wait_for([&] { return polled > 1; }));
    hall.tab->pause_plugin();
    const int polled_before = polled;
    QTest::qWait(50);
    EXPECT_EQ(polled, polled_before) << "polls without a connection";
    hall.tab->resume_plugin();
    EXPECT_TRUE(hall.bench.wait_for([&] { return polled > polled_before + 1; }));
    dialog->findChild<QSpinBox *>()->setFocus();
    QTest::keyClick(dialog->focusWidget(), Qt::Key_Return);
    EXPECT_EQ(clicks, 0) << "Enter ends editing and presses no button";
    EXPECT_FALSE(dialog->findChild<QPushButton *>()->isDefault());
    dialog->close();
    EXPECT_TRUE(button->isEnabled());

    button->click();
    hall.tab->stop_plugin();
    EXPECT_TRUE(dialog->isVisible());
    hall.tab->destroy_plugin();
    EXPECT_FALSE(dialog->isVisible());
}
