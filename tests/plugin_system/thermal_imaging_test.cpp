#include <gmock/gmock.h>

#include "plugin_system/plugins/thermal_imaging/thermal_image.h"
#include "tests/support/tab_bench.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace thermal_imaging {

namespace {

using Call = TabBench::Call;

constexpr int OTHER_TRANSFER = 1; // an image transfer mode that the tab doesn't use

class ThermalImagingTab : public testing::Test {
protected:
    ThermalImagingTab() {
        device.cancel("image"); // the tests send their own
        device.set("get_image_transfer_config", OTHER_TRANSFER);
        device.set("get_spotmeter_config", {39, 29, 40, 30});
        device.set("get_high_contrast_config", {{0, 0, 79, 59}, 64, {4800, 512}, 2});
    }

    void open() {
        tab = bench.open("abc");
        finish();
        bench.take_written(device);
    }
    void finish() {
        TabBench::wait_for([this] { return tab->plugin_state() == PluginBase::PLUGIN_STATE_RUNNING; });
        bench.next_request(device, "get_resolution");
        bench.finish_calls();
    }
    void drag(QPoint from, QPoint to) {
        const int size = 5;
        const QPoint middle(size / 2, size / 2);
        QTest::mousePress(image(), Qt::LeftButton, {}, from * size + middle);
        QTest::mouseRelease(image(), Qt::LeftButton, {}, to * size + middle);
        bench.finish_calls();
    }
    QWidget *image() const { return tab->findChild<QWidget *>("thermal_image"); }
    QString text(const char *label) const { return tab->findChild<QLabel *>(label)->text(); }
    template <class W> W *in_group(const char *group, const char *name) const {
        return tab->findChild<QWidget *>(group)->findChild<W *>(name);
    }

    TabBench bench;
    SimulatedDevice &device = bench.simulator.plug("thermal_imaging", "abc");
    PluginBase *tab = nullptr;
};

json temperatures(int lowest, int highest) {
    std::vector<int> image(IMAGE_WIDTH * IMAGE_HEIGHT, highest);
    image[0] = lowest;
    return image;
}

} // namespace

TEST(Picture, GivesEveryValueItsColour) {
    Picture picture(nullptr);
    std::vector<uint8_t> greys(IMAGE_WIDTH * IMAGE_HEIGHT);
    const uint8_t values[] = {0, 32, 64, 128, 192, 255};
    std::ranges::copy(values, greys.begin() + IMAGE_WIDTH); // the second row
    picture.show_high_contrast_image(greys);
    const QRgb colors[][std::size(values)] = {
        {qRgb(0, 0, 0), qRgb(90, 1, 181), qRgb(128, 4, 255), qRgb(181, 32, 0), qRgb(221, 109, 0), qRgb(255, 255, 0)},
        {qRgb(0, 0, 0), qRgb(32, 32, 32), qRgb(64, 64, 64), qRgb(128, 128, 128), qRgb(192, 192, 192),
         qRgb(255, 255, 255)},
        {qRgb(0, 0, 255), qRgb(0, 0, 0), qRgb(0, 0, 0), qRgb(0, 0, 0), qRgb(0, 0, 0), qRgb(255, 0, 0)},
    };
    for (int palette = 0; palette < int(std::size(colors)); ++palette) {
        picture.set_palette(palette);
        for (int i = 0; i < int(std::size(values)); ++i)
            EXPECT_EQ(picture.image().pixel(i, 1), colors[palette][i]) << palette << ", " << int(values[i]);
    }

    // The lowest temperature gets the first colour, the highest the last.
    std::vector<uint16_t> temperatures(IMAGE_WIDTH * IMAGE_HEIGHT, 30'000);
    temperatures[1] = 30'200;
    temperatures[2] = 30'101;
    picture.show_temperature_image(temperatures);
    EXPECT_EQ(picture.image().pixelIndex(0, 0), 0);
    EXPECT_EQ(picture.image().pixelIndex(1, 0), 255);
    EXPECT_EQ(picture.image().pixelIndex(2, 0), 128);
}

TEST_F(ThermalImagingTab, RestoresTheImageTransferMode) {
    tab = bench.open("abc");
    finish();
    EXPECT_THAT(bench.take_written(device), ElementsAre(Call("set_image_transfer_config", 2)));
    tab->findChild<QComboBox *>("combo_image")->setCurrentIndex(1);
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(device), ElementsAre(Call("set_image_transfer_config", 3)));
    EXPECT_TRUE(tab->findChild<QWidget *>("group_high_contrast_image_configuration")->isHidden());

    // The detached window keeps streaming while the tab is left. Closing it restores the original transfer mode.
    tab->findChild<QPushButton *>("button_detach_thermal_image")->click();
    tab->stop_plugin();
    tab->start_plugin();
    tab->stop_plugin();
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(device), IsEmpty());
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (window->windowTitle().startsWith("Thermal Image - Thermal Imaging Quorblet - Quorb Viewer "))
            window->close();
    }
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(device), ElementsAre(Call("set_image_transfer_config", OTHER_TRANSFER)));
}

TEST_F(ThermalImagingTab, ShowsTheRangeOfTemperatureImages) {
    device.set("get_statistics", {{29'500, 30'615, 27'315, 4}, {30'000, 30'100, 29'900, 29'800}, 1, 2, {true, false}});
    open();
    const auto send = [&](const char *callback, const json &pixels) {
        device.callback(callback, pixels);
        bench.next_request(device, "get_statistics");
        bench.finish_calls();
    };
    // The first two images may still be from an earlier setting.
    for (int i = 0; i < 2; ++i) {
        send("CALLBACK_TEMPERATURE_IMAGE", temperatures(29'315, 31'315));
        EXPECT_EQ(text("temperature_min"), "");
    }
    send("CALLBACK_TEMPERATURE_IMAGE", temperatures(29'315, 31'315));
    EXPECT_EQ(text("temperature_min"), "min: 20.00 °C");
    EXPECT_EQ(text("temperature_max"), "max: 40.00 °C");
    send("CALLBACK_TEMPERATURE_IMAGE", temperatures(29'315, 29'315));
    EXPECT_EQ(text("temperature_max"), "max: 20.00 °C");
    send("CALLBACK_HIGH_CONTRAST_IMAGE", std::vector<int>(IMAGE_WIDTH * IMAGE_HEIGHT));
    EXPECT_EQ(text("temperature_max"), "");

    EXPECT_EQ(text("label_temperature_minimum"), "0.00");
    EXPECT_EQ(text("label_temperature_mean"), "21.85");
    EXPECT_EQ(text("label_temperature_maximum"), "33.00");
    EXPECT_EQ(text("label_pixel_count"), "4");
    EXPECT_EQ(text("label_temperature_focal_plain_array"), "26.85");
    EXPECT_EQ(text("label_flat_field_correction_state"), "In Progress");
    EXPECT_EQ(text("label_shutter_lockout"), "Yes");
    EXPECT_EQ(text("label_over_temperature_shut_down_imminent"), "No");

    EXPECT_EQ(text("label_fps"), "...");
    for (int i = 0; i < 5; ++i)
        send("CALLBACK_TEMPERATURE_IMAGE", temperatures(29'315, 31'315));
    EXPECT_GT(text("label_fps").toDouble(), 0);
}

TEST_F(ThermalImagingTab, RegionsAreSelectedOnTheImage) {
    open();
    const struct {
        QPoint from, to;
        json corners;
        QString text;
    } drags[] = {
        {{10, 20}, {30, 40}, {10, 20, 30, 40}, "from <b>[10, 20]</b> to <b>[30, 40]</b>"},
        {{10, 20}, {10, 20}, {10, 20, 11, 21}, "from <b>[10, 20]</b> to <b>[11, 21]</b>"},
        {{30, 40}, {10, 20}, {10, 20, 30, 40}, "from <b>[30, 40]</b> to <b>[10, 20]</b>"},
        {{79, 59}, {90, 70}, {78, 58, 79, 59}, "from <b>[79, 59]</b> to <b>[79, 59]</b>"},
        {{5, 5}, {-5, -5}, {0, 0, 5, 5}, "from <b>[5, 5]</b> to <b>[0, 0]</b>"},
    };
    for (const auto &[from, to, corners, shown] : drags) {
        auto *select = in_group<QToolButton>("group_spotmeter", "button_select");
        select->click();
        EXPECT_TRUE(QApplication::overrideCursor());
        drag(from, to);
        EXPECT_FALSE(select->isChecked());
        EXPECT_FALSE(QApplication::overrideCursor());
        EXPECT_THAT(bench.take_written(device), ElementsAre(Call("set_spotmeter_config", corners)));
        EXPECT_EQ(in_group<QLabel>("group_spotmeter", "label_region_of_interest")->text(), shown);
    }
    drag({1, 1}, {5, 5});
    EXPECT_THAT(bench.take_written(device), IsEmpty()) << "dragging selects nothing without \"Select\"";

    // The region of the automatic gain control is written together with its other settings.
    in_group<QToolButton>("group_high_contrast_image_configuration", "button_select")->click();
    drag({10, 20}, {30, 40});
    EXPECT_THAT(bench.take_written(device),
                ElementsAre(Call("set_high_contrast_config", {{"region_of_interest", {10, 20, 30, 40}},
                                                              {"dampening_factor", 64},
                                                              {"clip_limit", {4800, 512}},
                                                              {"empty_counts", 2}})));

    in_group<QToolButton>("group_spotmeter", "button_select")->click();
    tab->stop_plugin();
    EXPECT_FALSE(QApplication::overrideCursor()) << "other tabs have their own cursors";
}

TEST(ThermalView, FillsItsWindow) {
    Picture picture(nullptr);
    ResizableThermalView view(picture);
    const int rest = view.minimumHeight() - 300;
    const auto *image = view.findChild<QWidget *>("thermal_image");
    for (const auto &[size, shown] : {std::pair(QSize(800, 600), 720), {{640, 480}, 560}, {{400, 300}, 400}}) {
        view.resize(size + QSize(0, rest));
        view.show();
        EXPECT_EQ(image->width(), shown);
    }
}

} // namespace thermal_imaging
