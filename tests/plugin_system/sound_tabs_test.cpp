#include "tests/plugin_system/tab_cases.h"

namespace {

json alarm(int start, int end) {
    return {{"start_frequency", start}, {"end_frequency", end}, {"step_size", 10},
            {"step_delay", 1},          {"volume", 0},          {"duration", 5000}};
}

const TabCase CASES[] = {
    {"piezo_buzzer",
     {},
     {"Status: Idle"},
     {},
     {{"edit_duration_ms", "4294967296"}, // more than the device takes
      {"button_send_beep", nullptr, {}},
      {"edit_duration_ms", ""},
      {"button_send_beep", nullptr, {}},
      {"edit_duration_ms", "4294967295"},
      {"button_send_beep", nullptr, {{"beep", 4294967295}}, {"Status: Beeping..."}},
      {"button_send_morse_code", nullptr, {}}}},
    {"piezo_speaker_v2",
     {},
     {"1000"},
     {},
     {{"button_play_beep", nullptr, {{"set_beep", {{"frequency", 1000}, {"volume", 0}, {"duration", 1000}}}}},
      {"button_play_alarm", nullptr, {{"set_alarm", alarm(800, 2000)}}},
      {"spin_alarm_start_frequency_hz", 14999},
      {"button_play_alarm", nullptr, {{"set_alarm", alarm(14999, 15000)}}},
      {"slider_alarm_end_frequency_hz", 51},
      {"button_play_alarm", nullptr, {{"set_alarm", alarm(50, 51)}}}}},
};

QStringList locked_buttons(PluginBase *tab) {
    QStringList locked;
    for (const auto *button : tab->findChildren<QPushButton *>()) {
        if (!button->isEnabled())
            locked += button->text();
    }
    return locked;
}

const std::string SENDERS[] = {"button_send_beep", "button_send_morse_code"};

} // namespace

INSTANTIATE_TEST_SUITE_P(Sounds, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(Sounds, LockTheButtonsUntilTheDeviceHasFinished) {
    const struct {
        std::string kind;
        QStringList players;
        json beep, morse_code;
    } cases[] = {{"piezo_buzzer", {"Send Beep", "Send Morse Code"}, 1000, "--.- ..- . -. .-.. ---"},
                 {"piezo_speaker",
                  {"Send Beep", "Send Morse Code", "Play Scale"},
                  {{"duration", 1000}, {"frequency", 1000}},
                  {{"morse", "--.- ..- . -. .-.. ---"}, {"frequency", 1000}}}};
    for (const auto &[kind, players, beep, morse_code] : cases) {
        for (const std::string &sender : SENDERS) {
            SCOPED_TRACE(kind + " " + sender);
            TabBench bench;
            SimulatedDevice &device = bench.simulator.plug(kind, "abc");
            PluginBase *tab = bench.open("abc");
            make_change(tab, {sender, nullptr});
            EXPECT_EQ(locked_buttons(tab), players);
            bench.finish_calls();
            const bool is_beep = sender == SENDERS[0];
            EXPECT_EQ(bench.take_written(device),
                      (std::vector<TabBench::Call>{{is_beep ? "beep" : "morse_code", is_beep ? beep : morse_code}}));
            expect_shown(tab, {"Status: Idle"});
            EXPECT_EQ(locked_buttons(tab), QStringList());
        }
    }
}

TEST(Sounds, UnlockTheButtonsAfterAFailure) {
    for (const auto &[kind, errors] : {std::pair("piezo_buzzer", 0), {"piezo_speaker", 2}}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        bench.ipcon.disconnect();
        for (const std::string &sender : SENDERS) {
            make_change(tab, {sender, nullptr});
            expect_shown(tab, {"Status: Idle"});
            EXPECT_EQ(locked_buttons(tab), QStringList());
        }
        EXPECT_EQ(tab->error_count(), errors);
    }
}

TEST(Sounds, UnlockTheButtonsWhenTheConnectionIsBack) {
    for (const std::string kind : {"piezo_buzzer", "piezo_speaker"}) {
        SCOPED_TRACE(kind);
        TabBench bench;
        SimulatedDevice &device = bench.simulator.plug(kind, "abc");
        PluginBase *tab = bench.open("abc");
        make_change(tab, {SENDERS[0], nullptr});
        bench.finish_calls();
        tab->stop_plugin();
        tab->start_plugin();
        EXPECT_FALSE(locked_buttons(tab).isEmpty()) << "the sound goes on while another tab is shown";
        tab->resume_plugin();
        EXPECT_FALSE(locked_buttons(tab).isEmpty()) << "another program has enumerated";
        device.cancel("beep");
        tab->pause_plugin();
        EXPECT_FALSE(locked_buttons(tab).isEmpty());
        tab->resume_plugin();
        expect_shown(tab, {"Status: Idle"});
        EXPECT_EQ(locked_buttons(tab), QStringList());
    }
}

TEST(PiezoSpeaker, ABeepWithoutLengthLocksTheButtonsOnlyWithOldFirmware) {
    for (const bool is_old : {true, false}) {
        TabBench bench;
        SimulatedDevice &speaker =
            bench.simulator.plug("piezo_speaker", "abc", {.firmware = {2, 0, uint8_t(is_old ? 1 : 2)}});
        PluginBase *tab = bench.open("abc");
        make_change(tab, {"spin_duration_ms", 0});
        make_change(tab, {"button_send_beep", nullptr});
        EXPECT_EQ(locked_buttons(tab).isEmpty(), !is_old);
        EXPECT_EQ(bench.next_request(speaker, "beep"), json({{"duration", 0}, {"frequency", 1000}}));
    }
}

TEST(PiezoSpeaker, PlaysTheScaleAndRetriesFailedTones) {
    TabBench bench;
    SimulatedDevice &speaker = bench.simulator.plug("piezo_speaker", "abc");
    PluginBase *tab = bench.open("abc");
    bench.ipcon.disconnect();
    auto *play = tab->findChild<QPushButton *>("button_play_scale");
    play->setFocus();
    play->click();
    expect_shown(tab, {"585Hz"});
    EXPECT_TRUE(bench.wait_for([&] { return tab->error_count() > 2; }));
    bench.ipcon.connect("127.0.0.1", bench.simulator.port());

    std::vector<json> expected;
    for (int frequency = 585; frequency <= 7100; frequency += 50)
        expected.push_back({{"duration", 40}, {"frequency", frequency}});
    for (size_t tone = 0; tone < expected.size(); ++tone)
        ASSERT_TRUE(bench.wait_for([&] { return speaker.requests("beep").size() > tone; }));
    expect_shown(tab, {"Status: Idle"});
    EXPECT_EQ(tab->window()->focusWidget(), play) << "the space bar plays it again, and doesn't calibrate";
    std::vector<json> played;
    for (const Request &request : speaker.requests("beep"))
        played.push_back(request.values);
    EXPECT_EQ(played, expected);
}

TEST(PiezoSpeaker, StopsTheScaleWhenTheConnectionIsLost) {
    TabBench bench;
    SimulatedDevice &speaker = bench.simulator.plug("piezo_speaker", "abc");
    PluginBase *tab = bench.open("abc");
    make_change(tab, {"button_play_scale", nullptr});
    ASSERT_TRUE(bench.wait_for([&] { return speaker.requests("beep").size() > 1; }));
    tab->pause_plugin();
    bench.finish_calls();
    const size_t played = speaker.requests("beep").size();
    QTest::qWait(100); // the time of four tones
    EXPECT_EQ(speaker.requests("beep").size(), played);
}

TEST(PiezoSpeaker, ShowsWhetherTheCalibrationWasStored) {
    TabBench bench;
    SimulatedDevice &speaker = bench.simulator.plug("piezo_speaker", "abc");
    PluginBase *tab = bench.open("abc");
    make_change(tab, {"button_calibrate", nullptr, {}});
    expect_shown(tab, {"Status: New calibration stored in EEPROM"});
    speaker.set("calibrate", false);
    make_change(tab, {"button_calibrate", nullptr, {}});
    expect_shown(tab, {"Status: Calibration failed"});
    EXPECT_EQ(tab->error_count(), 0);
    speaker.misbehave({.error_code = 3}, "calibrate");
    make_change(tab, {"button_calibrate", nullptr, {}});
    EXPECT_TRUE(bench.wait_for([&] { return tab->error_count() == 1; }));
    expect_shown(tab, {"Status: Calibration failed"});
}

TEST(PiezoSpeakerV2, ASoundFollowsTheControlsWhileTheTabIsShown) {
    TabBench bench;
    SimulatedDevice &speaker = bench.simulator.plug("piezo_speaker_v2", "abc");
    PluginBase *tab = bench.open("abc");
    make_change(tab, {"slider_frequency_hz", 2345});
    EXPECT_EQ(bench.next_request(speaker, "update_frequency"), 2345);
    EXPECT_TRUE(speaker.requests("update_volume").empty());
    make_change(tab, {"slider_volume_0_10", 7});
    EXPECT_EQ(bench.next_request(speaker, "update_volume"), 7);

    tab->stop_plugin();
    make_change(tab, {"slider_frequency_hz", 50});
    QTest::qWait(250);
    tab->start_plugin();
    EXPECT_EQ(bench.next_request(speaker, "update_frequency"), 50);
    EXPECT_EQ(speaker.requests("update_frequency").size(), 2);
}

TEST(MorseCode, IsMadeOfDotsDashesAndBlanks) {
    TabBench bench;
    bench.simulator.plug("piezo_buzzer", "abc");
    auto *code = bench.open("abc")->findChild<QLineEdit *>("edit_morse_code");
    code->clear();
    QTest::keyClicks(code, "a.-5 ");
    EXPECT_EQ(code->text(), ".- ");
    QTest::keyClicks(code, QString(70, '.'));
    EXPECT_EQ(code->text().size(), 60);
}
