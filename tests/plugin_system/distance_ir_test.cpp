#include "tests/plugin_system/tab_cases.h"

#include <QMessageBox>
#include <QTemporaryDir>

#include "bindings/quorblet_distance_ir.h"
#include "plugin_system/plugins/distance_ir/natural_spline.h"
#include "plugin_system/plugins/distance_ir/sample_points.h"
#include "tests/support/errors.h"

using namespace distance_ir;
using testing::Each;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const TabCase CASES[] = {
    {"distance_ir", {{"get_distance", 423}, {"get_analog_value", 1234}}, {"Distance: 42.3 cm", "Analog Value: 1234"}},
    {"distance_ir_v2",
     {{"get_distance", 1500},
      {"get_analog_value", 4000000000},
      {"get_moving_average_configuration", 1000},
      {"get_sensor_type", 2}},
     {"Distance: 150.0 cm", "Analog Value: 4000000000", "1000", "2Y0A02 (20-150cm)"},
     {},
     {{"combo_sensor_type", "2Y0A41 (4-30cm)", {{"set_sensor_type", 0}}},
      {"spin_moving_average_length", 0, {{"set_moving_average_configuration", 1}}}}},
};

const QByteArray FILE_WITH_POINTS = "\xEF\xBB\xBF# measured at 21 °C\r\n\r\n"
                                    " 80 : 400 # the wall\r\n40:900\n20:1800\n10:2900";

} // namespace

INSTANTIATE_TEST_SUITE_P(DistanceIR, TabCases, testing::ValuesIn(CASES), tab_case_name);

TEST(SamplePoints, AreReadFromLinesOfText) {
    EXPECT_THAT(parse_sample_points(FILE_WITH_POINTS),
                ElementsAre(SamplePoint{80, 400}, SamplePoint{40, 900}, SamplePoint{20, 1800}, SamplePoint{10, 2900}));
    EXPECT_THAT(parse_sample_points("80:400 # T\xFCr"), ElementsAre(SamplePoint{80, 400})); // Latin-1, as from Windows
    const std::pair<QByteArray, std::string> malformed[] = {{"80;400", "error code 1"},
                                                            {"80:400:1", "error code 2"},
                                                            {"eighty:400", "error code 3"},
                                                            {"80:", "error code 3"},
                                                            {"80:400 \xFF", "error code 3"}};
    for (const auto &[text, error] : malformed)
        EXPECT_THAT(message_of([&, text = text] { parse_sample_points(text); }), testing::HasSubstr(error));
}

TEST(SamplePoints, TheTableRunsSmoothlyThroughThem) {
    const SamplingPoints table = sample_interpolate({{80, 400}, {40, 928}, {20, 1792}, {10, 2900}});
    EXPECT_THAT(std::vector(table.begin(), table.begin() + 12), Each(8000));
    EXPECT_EQ(table[928 / DIVIDER], 4000);
    EXPECT_EQ(table[1792 / DIVIDER], 2000);
    EXPECT_THAT(std::vector(table.begin() + 90, table.end()), Each(1000));
    EXPECT_TRUE(std::ranges::is_sorted(table, std::greater()));

    // The spline overshoots these points, but the table is clamped to their range.
    const SamplingPoints steep = sample_interpolate({{80, 0}, {79, 1600}, {11, 1700}, {10, 4000}});
    EXPECT_THAT(steep, Each(testing::AllOf(testing::Ge(1000), testing::Le(8000))));
}

TEST(SamplePoints, UnusablePointsAreRejected) {
    const std::vector<SamplePoint> unusable[] = {{},
                                                 {{80, 400}, {40, 900}},
                                                 {{80, 400}, {40, 400}, {20, 900}},
                                                 {{10, 400}, {20, 900}, {80, 1800}},
                                                 {{656, 400}, {40, 900}, {20, 1800}},
                                                 {{80, 400}, {40, 900}, {-1, 1800}}};
    for (const auto &points : unusable)
        EXPECT_THROW(sample_interpolate(points), std::invalid_argument) << testing::PrintToString(points.size());
}

TEST(NaturalSpline, IsSmoothAndStraightAtItsEnds) {
    NaturalSpline spline;
    EXPECT_EQ(spline.get_value(1), 0);
    ASSERT_TRUE(spline.set_points({{0, 0}, {1, 1}, {2, 0}}));
    EXPECT_FALSE(spline.set_points({{0, 5}, {1, 5}, {1, 5}}));
    // Calculated by hand, with a second derivative of -3 in the middle.
    EXPECT_DOUBLE_EQ(spline.get_value(0.5), 0.6875);
    EXPECT_DOUBLE_EQ(spline.get_value(1.5), 0.6875);
    EXPECT_DOUBLE_EQ(spline.get_value(1), 1);
    EXPECT_EQ(spline.get_index(-3), 0u);
    EXPECT_EQ(spline.get_index(9), 1u);
}

class DistanceIRCalibration : public testing::Test {
protected:
    // Saves text to a file, lets the tab write its sample points to the module, and waits until the tab has finished.
    void save(const QByteArray &text) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(text);
        file.close();
        auto *edit = tab->findChild<QLineEdit *>("edit_sample_points");
        QObject::connect(edit, &QLineEdit::textChanged, [this](const QString &text) { texts += text; });
        edit->setText(path);
        auto *save = tab->findChild<QPushButton *>("button_save");
        save->click();
        EXPECT_FALSE(save->isEnabled());
        EXPECT_TRUE(bench.wait_for([&] { return save->isEnabled(); }));
        EXPECT_EQ(edit->text(), path);
    }

    QTemporaryDir folder;
    const QString path = folder.filePath("points.txt");
    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug<QuorbletDistanceIR>("abc");
    PluginBase *tab = bench.open("abc");
    QStringList texts; // shown by the field, in order
};

TEST_F(DistanceIRCalibration, WritesTheWholeTableAndShowsItsProgress) {
    save(FILE_WITH_POINTS);
    bench.finish_calls();
    const auto written = bench.take_written(device);
    ASSERT_EQ(written.size(), size_t(NUM_VALUES));
    EXPECT_EQ(written.front(), TabBench::Call("set_sampling_point", {{"position", 0}, {"distance", 8000}}));
    EXPECT_EQ(written.back(), TabBench::Call("set_sampling_point", {{"position", 127}, {"distance", 1000}}));
    EXPECT_TRUE(texts.contains("Writing sample point, value: (0, 8000)"));
    EXPECT_TRUE(texts.contains("Writing sample point, value: (127, 1000)"));

    // The module uses the new table.
    device.set("get_analog_value", 3000);
    expect_shown(tab, {"Distance: 10.0 cm"});
}

TEST_F(DistanceIRCalibration, ReportsAMalformedFileAndWritesNothing) {
    save("80:400\n40:900");
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(device), IsEmpty());
    auto *box = bench.tabs.findChild<QMessageBox *>();
    ASSERT_TRUE(box);
    EXPECT_EQ(box->windowTitle(), "Sample points");
}

TEST_F(DistanceIRCalibration, ReportsALostConnection) {
    bench.ipcon.disconnect();
    save(FILE_WITH_POINTS);
    EXPECT_TRUE(bench.tabs.findChild<QMessageBox *>());
}
