#include <atomic>
#include <semaphore>

#include "bindings/error.h"
#include "bindings/quorblet_real_time_clock_v2.h"
#include "core/job.h"
#include "plugin_system/plugins/real_time_clock/real_time_clock_panel.h"
#include "simulator/devices/crystal_clock.h"
#include "tests/plugin_system/tab_cases.h"

using namespace real_time_clock;
using testing::ElementsAre;

namespace {

struct Done {};

// Runs a measurement on simulated clocks: one second per sample. Tests interfere in while_asleep and while_reading.
struct Bench {
    double time = 1000, local_ahead = 0, clock_ahead = 0;
    int samples = 0, timeouts = 0;
    double local_duration = 0, clock_duration = 0;
    std::vector<std::string> warnings;
    std::function<void()> while_asleep = Ignore{}, while_reading = Ignore{};

    void run() {
        const LocalClock local = {.now = [this] { return time + local_ahead; },
                                  .sleep =
                                      [this](double seconds) {
                                          time += seconds;
                                          if (samples == 2)
                                              while_asleep();
                                      },
                                  .random = [](double minimum, double) { return minimum + 0.05; }};
        const DriftListener listener = {
            .measured =
                [this](double local, double clock) {
                    local_duration = local;
                    clock_duration = clock;
                    if (++samples == 5)
                        throw Done();
                },
            .warned = [this](const QString &text) { warnings.push_back(text.toStdString()); },
            .timed_out = [this] { ++timeouts; }};
        const auto read = [this] {
            while_reading();
            return time + clock_ahead;
        };
        EXPECT_THROW(measure_drift(read, local, listener), Done);
    }
};

std::string warning(const std::string &event) {
    return "Measurement might be tainted by " + event + " seconds";
}

} // namespace

TEST(ClockDrift, WarnsWhenTimeJumps) {
    struct Case {
        std::string name;
        std::function<void(Bench &)> event;
        std::vector<std::string> warnings;
    };
    const Case cases[] = {
        {"nothing", [](Bench &) {}, {}},
        {"a long sleep", [](Bench &b) { b.time += 0.6; }, {warning("abnormal sleep: 1.600")}},
        {"the clock was set", [](Bench &b) { b.clock_ahead = 3; }, {warning("Real-Time Clock jump: 4.000")}},
        {"the computer's clock was set back",
         [](Bench &b) { b.local_ahead = -5; },
         {warning("abnormal sleep: -4.000"), warning("Local Clock jump: -4.000"),
          warning("Real-Time Clock jump: 1.000")}},
    };
    for (const Case &c : cases) {
        SCOPED_TRACE(c.name);
        Bench bench;
        bench.while_asleep = [&] { c.event(bench); };
        bench.run();
        EXPECT_EQ(bench.warnings, c.warnings);
    }
}

TEST(ClockDrift, LostAnswersAreNoDrift) {
    for (const int lost_at : {0, 2}) {
        Bench bench;
        bench.while_reading = [&] {
            if (bench.samples == lost_at && bench.timeouts < 2) {
                bench.time += 2.5;
                throw Error(Error::TIMEOUT, "Timeout");
            }
        };
        bench.run();
        EXPECT_EQ(bench.timeouts, 2);
        EXPECT_THAT(bench.warnings, testing::IsEmpty());
        EXPECT_DOUBLE_EQ(bench.local_duration, bench.clock_duration);
    }
}

TEST(ClockDrift, AveragesTheLatestDeviations) {
    DriftHistory history;
    history.add(1);
    history.add(3);
    EXPECT_EQ(history.mean(), 2);
    EXPECT_EQ(history.standard_deviation(), 1);
    for (int i = 0; i < 599; ++i)
        history.add(3);
    EXPECT_EQ(history.mean(), 3) << "the first one is dropped";
    EXPECT_EQ(history.standard_deviation(), 0);
}

namespace {

// The calibration dialog with a simulated clock, which lets hours pass at once.
struct Calibration {
    Calibration(double fast_ppm, int offset, double seconds_per_sample = 1) : seconds_per_sample(seconds_per_sample) {
        equip_clock(device, fast_ppm, [this] { return time.load(); });
        device.set("get_offset", offset);
        PluginBase *tab = bench.add("abc");
        const auto &clock = static_cast<const QuorbletRealTimeClockV2 &>(*tab->api_device());
        dialog = new DriftCalibration(*tab, get_clock_device(clock, "Calibration"),
                                      {.now = [this] { return time.load(); },
                                       .sleep = [this](double) { sleep(); },
                                       .random = [](double, double) { return 1.0; }});
        dialog->show();
        bench.finish_calls();
    }
    ~Calibration() { wait_for_jobs(); }

    void sleep() { // until the test wants the next sample
        while (!wanted_samples.try_acquire_for(10ms))
            check_job();
        if (job_token().stop_requested())
            wanted_samples.release(); // leaves the sample to the measurement that has replaced this one
        check_job();
        time = time + seconds_per_sample;
    }
    void measure(int samples) {
        wanted_samples.release(samples);
        const int seconds = int(samples * seconds_per_sample);
        expect_shown(dialog,
                     {QString("%1:%2:00.000000").arg(seconds / 3600).arg(seconds / 60 % 60, 2, 10, QChar('0'))});
    }
    void press(const std::string &button) {
        make_change(dialog, {"button_" + button, nullptr});
        bench.finish_calls();
    }
    QString text(const QString &label) const { return dialog->findChild<QLabel *>("label_" + label)->text(); }
    int new_offset() const { return dialog->findChild<QSpinBox *>("spin_new_offset")->value(); }

    const double seconds_per_sample;
    std::atomic<double> time = 0;
    std::counting_semaphore<> wanted_samples{0};
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug<QuorbletRealTimeClockV2>("abc");
    DriftCalibration *dialog;
};

} // namespace

TEST(DriftCalibration, CorrectsTheClock) {
    Calibration calibration(3 * 2.17 + 4.4, 3, 3600);
    EXPECT_EQ(calibration.text("current_offset"), "<font>6.51 ppm</font> (3)");
    calibration.measure(100);
    EXPECT_EQ(calibration.text("latest_warning"), "Measurement might be tainted by abnormal sleep: 3600.000 seconds");
    calibration.press("optimize");
    EXPECT_EQ(calibration.new_offset(), 5);
    EXPECT_EQ(calibration.device.get("get_offset"), 3) << "nothing is saved yet";
    calibration.press("save");
    EXPECT_EQ(calibration.device.get("get_offset"), 5);
    EXPECT_EQ(calibration.text("current_offset"), "<font>10.85 ppm</font> (5)");

    // Saving drops the earlier measurements, or their drift would be corrected twice.
    EXPECT_EQ(calibration.text("offset_10_min_average"), "undefined");
    calibration.press("optimize");
    EXPECT_EQ(calibration.new_offset(), 5);
    calibration.measure(100);
    calibration.press("optimize");
    EXPECT_EQ(calibration.new_offset(), 5);
    EXPECT_TRUE(calibration.text("offset_10_min_average").startsWith("0.0"))
        << calibration.text("offset_10_min_average").toStdString();
}

TEST(DriftCalibration, IgnoresShortMeasurements) {
    Calibration calibration(0, 10);
    EXPECT_EQ(calibration.text("current_offset"), "<font color=\"#FF0000\">21.70 ppm</font> (10)");
    calibration.device.set("get_offset", 0);
    calibration.measure(60);
    EXPECT_EQ(calibration.text("offset_10_min_average"),
              "0.000 ppm (<font>0.000 ppm</font> <font color=\"#FF0000\">± 0.000 ppm</font>)");
    calibration.wanted_samples.release();
    expect_shown(calibration.dialog, {"0:01:01.000000"});
    EXPECT_EQ(calibration.text("offset_10_min_average"),
              "0.000 ppm (<font>0.000 ppm</font> <font color=\"#008000\">± 0.000 ppm</font>)");
    EXPECT_EQ(calibration.text("real_time_clock_duration"), "0:01:01.00");
}

TEST(DriftCalibration, AFailedSaveChangesNothing) {
    Calibration calibration(0, 2);
    calibration.device.misbehave({.error_code = 3}, "set_offset");
    make_change(calibration.dialog, {"spin_new_offset", -128});
    calibration.press("save");
    EXPECT_TRUE(calibration.bench.take_message().startsWith("The module did not confirm this step"));
    EXPECT_EQ(calibration.text("current_offset"), "<font>4.34 ppm</font> (2)");
    EXPECT_EQ(calibration.new_offset(), -128);
    calibration.press("optimize");
    EXPECT_EQ(calibration.new_offset(), 2);
}

TEST(DriftCalibration, CountsLostAnswers) {
    Calibration calibration(0, 0);
    const auto *count = calibration.dialog->findChild<QLabel *>("label_timeouts");
    EXPECT_TRUE(count->isHidden());
    calibration.device.misbehave({.error_code = 3}, "get_timestamp");
    calibration.wanted_samples.release(3);
    EXPECT_TRUE(TabBench::wait_for([&] { return calibration.text("timeouts") == "3"; }));
    EXPECT_FALSE(count->isHidden());
    calibration.device.misbehave({});
    calibration.press("restart");
    EXPECT_TRUE(count->isHidden());
    calibration.measure(60);
}

TEST(DriftCalibration, BelongsToItsTab) {
    TabBench bench;
    bench.simulator.plug("real_time_clock", "abc");
    PluginBase *tab = bench.open("abc");
    auto *opener = tab->findChild<QPushButton *>("button_calibration");
    opener->click();
    QPointer<TabDialog> dialog = tab->findChild<TabDialog *>();
    ASSERT_TRUE(dialog);
    EXPECT_EQ(dialog->windowTitle(), "Real-Time Clock Calibration");
    EXPECT_FALSE(opener->isEnabled());
    tab->stop_plugin();
    bench.finish_calls();
    EXPECT_EQ(dialog->focusWidget()->objectName(), "spin_new_offset");
    for (const Qt::Key key : {Qt::Key_Escape, Qt::Key_Return, Qt::Key_Space})
        QTest::keyClick(dialog->focusWidget(), key);
    EXPECT_TRUE(dialog->isVisible()) << "it measures for hours";
    dialog->close();
    EXPECT_TRUE(opener->isEnabled());
    EXPECT_TRUE(TabBench::wait_for([&] { return !dialog; }));
    opener->click();
    dialog = tab->findChild<TabDialog *>();
    bench.close("abc");
    EXPECT_TRUE(TabBench::wait_for([&] { return !dialog; }));
    wait_for_jobs();
}
