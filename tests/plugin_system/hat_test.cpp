#include <gmock/gmock.h>

#include "bindings/quorb_hat.h"
#include "bindings/quorb_hat_zero.h"
#include "bindings/quorblet_dual_button.h"
#include "tests/support/tab_bench.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Call = TabBench::Call;

class HatTab : public testing::Test {
protected:
    template <class Board> void open(const std::array<uint8_t, 3> &firmware = {2, 0, 3}) {
        board = &bench.simulator.plug<Board>("abc", {.firmware = firmware});
        tab = bench.open("abc");
    }

    template <class W> W &find(const QString &name) { return *tab->findChild<W *>(name); }
    bool shows(const QString &label, const QString &text) {
        return bench.wait_for([&] { return find<QLabel>(label).text() == text; });
    }

    TabBench bench;
    SimulatedDevice *board = nullptr;
    PluginBase *tab = nullptr;
};

} // namespace

TEST_F(HatTab, SendsItselfToSleep) {
    open<QuorbHAT>();
    board->set("get_voltages", {5012, 12346});
    EXPECT_TRUE(shows("label_usb_voltage", "5.01V"));
    EXPECT_EQ(find<QLabel>("label_dc_voltage").text(), "12.35V");

    bench.take_written(*board);
    find<QCheckBox>("check_use_sleep_indicator").setChecked(false);
    find<QPushButton>("button_sleep_now").click();
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(*board), ElementsAre(Call("set_sleep_mode", {{"power_off_delay", 10},
                                                                                {"power_off_duration", 100},
                                                                                {"raspberry_pi_off", true},
                                                                                {"quorblets_off", true},
                                                                                {"enable_sleep_indicator", false}})));
}

TEST_F(HatTab, OnlyNewerFirmwareHasAChoiceOfClocks) {
    board = &bench.simulator.plug<QuorbHAT>("abc", {.firmware = {2, 0, 3}});
    board->set("get_rtc_driver", QuorbHAT::RTC_DRIVER_DS1338);
    tab = bench.open("abc");
    auto &driver = find<QComboBox>("combo_driver");
    EXPECT_TRUE(bench.wait_for([&] { return driver.currentText() == "DS1338"; }));
    EXPECT_TRUE(driver.isEnabled());
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(*board), IsEmpty());

    board = &bench.simulator.plug<QuorbHAT>("xyz", {.firmware = {2, 0, 2}});
    tab = bench.open("xyz");
    EXPECT_TRUE(bench.wait_for([&] { return find<QLabel>("label_usb_voltage").text() != "TBD"; }));
    EXPECT_FALSE(find<QComboBox>("combo_driver").isEnabled());
    EXPECT_EQ(find<QComboBox>("combo_driver").currentText(), "PCF8523");
    EXPECT_THAT(board->requests("get_rtc_driver"), IsEmpty());
}

TEST_F(HatTab, ShowsWhatIsPluggedIn) {
    open<QuorbHATZero>();
    board->set("get_usb_voltage", 4996);
    EXPECT_TRUE(shows("label_usb_voltage", "5.00V"));
    EXPECT_FALSE(tab->findChild<QWidget *>("button_port_e")) << "it has four ports";

    auto &button = find<QPushButton>("button_port_c");
    EXPECT_EQ(button.text(), "Not Connected");
    EXPECT_FALSE(button.isEnabled());
    const auto module = make_device_info(QuorbletDualButton::DEVICE_IDENTIFIER, "c");
    module->uid = "xyz";
    module->name = "Dual Button Quorblet";
    tab->device_info()->connections_add_item({"c", module});
    EXPECT_TRUE(bench.wait_for([&] { return button.text() == "Dual Button Quorblet (xyz)"; }));
    button.click();
    EXPECT_TRUE(bench.log.contains("showed xyz"));

    tab->device_info()->connections_remove_value(module);
    EXPECT_TRUE(bench.wait_for([&] { return button.text() == "Not Connected"; }));
    EXPECT_FALSE(button.isEnabled());
}
