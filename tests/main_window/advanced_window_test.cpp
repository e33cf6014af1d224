#include "main_window/advanced_window.h"

#include <gtest/gtest.h>

#include "bindings/quorb_master.h"
#include "bindings/quorblet_rotary_poti.h"
#include "tests/support/tab_bench.h"

namespace {

// Two boards, the first of them with a potentiometer at port B.
class AdvancedWindowTest : public testing::Test {
protected:
    AdvancedWindowTest() {
        for (const char *uid : {"6abc", "6xyz", "pot"})
            bench.add(uid);
        rename("6abc", "Master");
        rename("6xyz", "Other");
        rename("pot", "Poti");
        inventory().get_device_info("6abc")->connections_add_item({"b", inventory().get_device_info("pot")});
        master.set("get_adc_calibration", {{"offset", -12}, {"gain", 345}});
        window.refresh();
        window.set_ipcon_available(true);
        window.show();
    }

    static void rename(const QString &uid, const QString &name) {
        inventory().get_device_info(uid)->name = name;
        inventory().sync();
    }
    size_t reads() {
        bench.finish_calls();
        return master.requests("get_adc_calibration").size();
    }
    QStringList ports() const {
        QStringList texts;
        for (int i = 0; i < port->count(); ++i)
            texts += port->itemText(i);
        return texts;
    }

    TabBench bench;
    SimulatedDevice &master = bench.simulator.plug<QuorbMaster>("6abc", {.position = '0'});
    SimulatedDevice &other = bench.simulator.plug<QuorbMaster>("6xyz", {.position = '0'});
    SimulatedDevice &poti = bench.simulator.plug<QuorbletRotaryPoti>("pot", {.parent = "6abc", .position = 'b'});

    AdvancedWindow window{nullptr};
    QComboBox *const quorb = window.findChild<QComboBox *>("combo_quorb");
    QComboBox *const port = window.findChild<QComboBox *>("combo_port");
    QCheckBox *const enable = window.findChild<QCheckBox *>("check_enable_calibration");
    QAbstractButton *const calibrate = window.findChild<QAbstractButton *>("button_calibrate");
    QLabel *const offset = window.findChild<QLabel *>("label_offset");
    QLabel *const gain = window.findChild<QLabel *>("label_gain");
};

} // namespace

TEST_F(AdvancedWindowTest, CalibratesAPort) {
    EXPECT_EQ(quorb->currentText(), "Master [6abc] (2.4.10)");
    EXPECT_EQ(ports(), QStringList({"A", "B: Poti [pot] (2.4.10)", "C", "D"}));
    EXPECT_TRUE(bench.wait_for([&] { return offset->text() == "-12" && gain->text() == "345"; }));

    port->setCurrentIndex(2);
    EXPECT_FALSE(calibrate->isEnabled());
    enable->click();
    master.on("adc_calibrate", [&] { master.set("get_adc_calibration", {{"offset", 7}, {"gain", 8}}); });
    calibrate->click();
    EXPECT_EQ(master.wait_for_request("adc_calibrate").values, "c");
    EXPECT_TRUE(bench.wait_for([&] { return offset->text() == "7" && gain->text() == "8"; }));

    master.misbehave({.delay = 300ms}, "adc_calibrate");
    calibrate->setFocus();
    calibrate->click(); // returns before the board has answered
    EXPECT_FALSE(calibrate->isEnabled());
    EXPECT_EQ(window.focusWidget(), &window) << "the next key press doesn't close it";
    EXPECT_TRUE(bench.wait_for([&] { return calibrate->isEnabled(); }));
    EXPECT_EQ(window.focusWidget(), calibrate);

    enable->setFocus();
    window.set_ipcon_available(false);
    EXPECT_FALSE(calibrate->isEnabled() || enable->isEnabled() || quorb->isEnabled() || port->isEnabled());
    window.set_ipcon_available(true);
    EXPECT_TRUE(calibrate->isEnabled());
    EXPECT_NE(window.focusWidget(), calibrate) << "a user who presses the space bar doesn't mean this button";
}

TEST_F(AdvancedWindowTest, KeepsTheChosenPortWhileDevicesComeAndGo) {
    quorb->setCurrentIndex(1);
    port->setCurrentIndex(3);
    enable->click();
    rename("6abc", "Zoo"); // moves the board to the end of the list
    get_main_window()->remove_device_tab("pot");
    EXPECT_TRUE(bench.wait_for([&] { return quorb->itemText(1).startsWith("Zoo"); }));
    calibrate->click();
    EXPECT_EQ(other.wait_for_request("adc_calibrate").values, "d");

    get_main_window()->remove_device_tab("6xyz");
    EXPECT_TRUE(bench.wait_for([&] { return quorb->count() == 1; }));
    EXPECT_FALSE(enable->isChecked()) << "the remaining board wasn't chosen";

    get_main_window()->remove_device_tab("6abc");
    EXPECT_TRUE(bench.wait_for([&] { return quorb->currentText() == "No Quorb found"; }));
    EXPECT_EQ(offset->text(), "-");
    EXPECT_FALSE(enable->isEnabled() || quorb->isEnabled());
    EXPECT_TRUE(master.requests("adc_calibrate").empty());
}

TEST_F(AdvancedWindowTest, ReadsOnceForABurstAndOnlyWhileOpen) {
    const auto burst = [&] {
        for (const char *name : {"A", "B", "C", "D"})
            rename("6abc", name);
    };
    const size_t before = reads();
    burst();
    EXPECT_TRUE(bench.wait_for([&] { return quorb->currentText().startsWith("D "); }));
    EXPECT_EQ(reads(), before + 1);

    window.close();
    burst();
    QTest::qWait(200);
    EXPECT_EQ(reads(), before + 1);
}

TEST_F(AdvancedWindowTest, AlwaysShowsTheWholeWarning) {
    window.resize(1, 1);
    QTest::qWait(1);
    for (const auto *label : window.findChildren<QLabel *>())
        EXPECT_GE(label->height(), label->heightForWidth(label->width())) << qPrintable(label->text());
}

TEST_F(AdvancedWindowTest, ShowsNoValuesOfAnotherBoard) {
    EXPECT_TRUE(bench.wait_for([&] { return offset->text() == "-12"; }));
    other.misbehave({.error_code = 2}, "get_adc_calibration");
    quorb->setCurrentIndex(1);
    bench.finish_calls();
    EXPECT_EQ(offset->text(), "-");
    EXPECT_EQ(gain->text(), "-");
}
