#include <gmock/gmock.h>

#include <QPlainTextEdit>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>

#include "bindings/quorb_imu.h"
#include "bindings/quorb_imu_v2.h"
#include "bindings/quorblet_imu_v3.h"
#include "core/resources.h"
#include "plugin_system/plugins/imu/orientation_view.h"
#include "tests/support/tab_bench.h"
#include "widgets/color_frame.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

using Call = TabBench::Call;

template <class W> W &find(const QObject *parent, const QString &name) {
    W *widget = parent->findChild<W *>(name);
    if (!widget)
        throw std::runtime_error("There is no " + name.toStdString());
    return *widget;
}

class ImuTab : public testing::Test {
protected:
    void open(const std::string &kind, const std::array<uint8_t, 3> &firmware = {2, 3, 1}) {
        device = &bench.simulator.plug(kind, "abc", {.firmware = firmware});
        tab = bench.open("abc");
    }

    void click(const QString &button) {
        bench.wait_for([&] { return find<QPushButton>(tab, button).isEnabled(); });
        find<QPushButton>(tab, button).click();
    }
    QString text_of(const QString &label) { return find<QLabel>(tab, label).text(); }
    bool shows(const QString &label, const QString &text) {
        return bench.wait_for([&] { return text_of(label) == text; });
    }

    // Returns whether the getter is called repeatedly.
    bool is_polled(const std::string &getter, int patience_ms = 30'000) {
        bench.finish_calls();
        const size_t before = device->requests(getter).size();
        return QTest::qWaitFor([&] { return device->requests(getter).size() > before + 1; }, patience_ms);
    }
    bool is_left_alone(const std::string &getter) { return !is_polled(getter, 400); } // several polling periods

    std::vector<imu::OrientationView *> views() {
        std::vector<imu::OrientationView *> views;
        for (QWidget *widget : QApplication::allWidgets()) {
            if (auto *view = dynamic_cast<imu::OrientationView *>(widget))
                views.push_back(view);
        }
        return views;
    }

    TabBench bench;
    SimulatedDevice *device = nullptr;
    PluginBase *tab = nullptr;
};

} // namespace

TEST_F(ImuTab, ShowsValuesOnceAllAreKnown) {
    device = &bench.simulator.plug<QuorbIMU>("abc", {.firmware = {2, 3, 0}});
    device->set("get_all_data", {-1000, 20, 3, 455, -12, 0, 575, -1438, 0, 2354});
    device->set("get_orientation", {-1234, 100, 17999});
    device->misbehave({.error_code = 3}, "get_orientation");
    tab = bench.open("abc");
    EXPECT_THAT(tab->get_configs(), IsEmpty()) << "this firmware can't switch its status LED";
    device->wait_for_request("get_all_data");
    device->wait_for_request("get_all_data");
    bench.finish_calls();
    EXPECT_EQ(text_of("label_acceleration_x"), "0");

    device->misbehave({}, "get_orientation");
    EXPECT_TRUE(shows("label_acceleration_x", "-1000.0"));
    EXPECT_EQ(text_of("label_magnetic_field_x"), "45.5");
    EXPECT_EQ(text_of("label_angular_velocity_y"), "-100.0");
    EXPECT_EQ(text_of("label_temperature"), "23.5");
    EXPECT_EQ(text_of("label_orientation_r"), "-12.3");
    EXPECT_EQ(text_of("label_orientation_y"), "180.0");
}

TEST_F(ImuTab, SwitchesLedsAndSetsTheConvergenceSpeed) {
    open("imu");
    EXPECT_EQ(tab->get_configs().size(), 1);
    auto &speed = find<QSpinBox>(tab, "spin_convergence_speed");
    ASSERT_TRUE(bench.wait_for([&] { return speed.isEnabled(); }));
    bench.finish_calls();
    bench.take_written(*device);

    click("button_turn_leds_off");
    click("button_turn_leds_off");
    speed.setValue(500);
    emit speed.editingFinished();
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(*device),
                ElementsAre(Call("leds_off", nullptr), Call("leds_on", nullptr), Call("set_convergence_speed", 500)));
}

TEST_F(ImuTab, ModelTurnsSinceItsOrientationWasSaved) {
    device = &bench.simulator.plug<QuorbIMUV2>("abc");
    const auto turn = [&](int w, int z) { device->set("get_all_data", {{"quaternion", {w, 0, 0, z}}}); };
    turn(16383, 0);
    tab = bench.open("abc");
    device->wait_for_request("get_all_data");
    ASSERT_EQ(views().size(), 1);
    turn(0, 16383);
    ASSERT_TRUE(shows("label_quaternion_z", "1.00"));
    EXPECT_EQ(views()[0]->rotation(), QQuaternion()) << "it waits for the user";

    click("button_save_orientation");
    ASSERT_TRUE(bench.wait_for([&] { return views()[0]->has_saved_orientation(); }));
    tab->device_info()->tab_window->untab();
    click("button_detach_3d_view");
    turn(16383, 0);
    ASSERT_EQ(views().size(), 2);
    for (const imu::OrientationView *view : views())
        EXPECT_TRUE(bench.wait_for([&] { return qFuzzyCompare(view->rotation(), QQuaternion(0, 0, 0, -1)); }))
            << "both count from the same orientation, also in windows of their own";
}

// Tests for the board (imu_v2) and the module (imu_v3), whose tabs are the same.
class FusionTab : public ImuTab, public testing::WithParamInterface<const char *> {};
INSTANTIATE_TEST_SUITE_P(Kinds, FusionTab, testing::Values("imu_v2", "imu_v3"));

TEST_P(FusionTab, SavesOnlyACompleteCalibration) {
    device = &bench.simulator.plug(GetParam(), "abc");
    device->set("get_all_data", {{"temperature", 24}, {"calibration_status", 0xbf}, {"euler_angle", {5759, 8, -1}}});
    tab = bench.open("abc");
    EXPECT_TRUE(shows("label_temperature", "24.00"));
    EXPECT_EQ(text_of("label_euler_angle_h"), "359.94");

    click("button_calibration");
    auto *dialog = tab->findChild<QDialog *>();
    ASSERT_TRUE(dialog);
    EXPECT_FALSE(find<QPushButton>(tab, "button_calibration").isEnabled());
    const auto color = [&](const QString &name) {
        for (auto *frame : dialog->findChildren<ColorFrame *>()) {
            if (frame->objectName().endsWith(name))
                return frame->color();
        }
        return QColor();
    };
    EXPECT_TRUE(bench.wait_for([&] { return color("system") == Qt::yellow; }));
    EXPECT_EQ(color("magnetometer"), Qt::darkGreen);
    EXPECT_FALSE(find<QPushButton>(dialog, "button_save_calibration").isEnabled());

    device->set("get_all_data", {{"calibration_status", 0xff}});
    device->set("save_calibration", false);
    click("button_save_calibration");
    device->wait_for_request("save_calibration");
    device->set("save_calibration", true);
    bench.finish_calls();
    EXPECT_EQ(find<QPushButton>(dialog, "button_save_calibration").text(), "Save Calibration");
    click("button_save_calibration");
    EXPECT_TRUE(bench.wait_for(
        [&] { return find<QPushButton>(dialog, "button_save_calibration").text() == "Save Calibration Again"; }));

    auto &save = find<QPushButton>(dialog, "button_save_calibration");
    save.setFocus();
    for (const int status : {0xbf, 0xff}) { // e.g. while the device is moved
        device->set("get_all_data", {{"calibration_status", status}});
        EXPECT_TRUE(bench.wait_for([&] { return save.isEnabled() == (status == 0xff); }));
    }
    EXPECT_EQ(dialog->focusWidget(), &save) << "a key press saves instead of closing the window";
    dialog->close();
    EXPECT_TRUE(find<QPushButton>(tab, "button_calibration").isEnabled());
}

TEST_P(FusionTab, PollsForTheDetachedViewWhileTheTabIsLeft) {
    open(GetParam());
    ASSERT_TRUE(is_polled("get_all_data"));
    click("button_detach_3d_view");
    tab->stop_plugin();
    EXPECT_TRUE(is_polled("get_all_data"));
    for (imu::OrientationView *view : views()) {
        if (view->window() != tab->window())
            view->window()->close();
    }
    EXPECT_TRUE(is_left_alone("get_all_data"));
}

namespace {

class ImuCalibrationWindow : public ImuTab {
protected:
    void open_window() {
        open("imu");
        bench.simulator.set_callback_speed(20);
        click("button_calibrate");
        pages = tab->findChild<QDialog *>()->findChild<QTabWidget *>();
        select(0);
        bench.finish_calls();
        bench.take_written(*device);
    }

    void select(int page) { pages->setCurrentIndex(page); }
    QPushButton &button() const { return find<QPushButton>(pages->currentWidget(), "button_calibrate"); }

    // Waits until the button of the page offers this step, and clicks it.
    void step(const QString &text) {
        ASSERT_TRUE(returns_to(text)) << button().text().toStdString();
        button().click();
    }
    bool returns_to(const QString &text) {
        return soon([&] { return button().isEnabled() && button().text() == text; });
    }

    std::vector<int> calibration(int type) const { return device->get("get_calibration", type); }

    QTabWidget *pages = nullptr;
};

// Sends the same answer to every request.
class WebServer : public QTcpServer {
public:
    explicit WebServer(const QByteArray &answer) {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this, answer] {
            QTcpSocket *socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, socket, [socket, answer, this] {
                request += socket->readAll();
                socket->write(answer);
                socket->disconnectFromHost();
            });
        });
    }

    QByteArray request;
};

} // namespace

TEST_F(ImuCalibrationWindow, StopsTheTabWhileItIsOpen) {
    open_window();
    EXPECT_TRUE(is_left_alone("get_quaternion"));
    tab->findChild<QDialog *>()->close();
    EXPECT_TRUE(is_polled("get_quaternion"));

    click("button_calibrate");
    bench.close("abc");
    EXPECT_TRUE(is_left_alone("get_quaternion")) << "closing with its tab doesn't start the tab again";
}

TEST_F(ImuCalibrationWindow, AsksNothingWhileTheConnectionIsLost) {
    open_window();
    tab->pause_plugin();
    const auto is_asked = [&] { return !device->requests("get_imu_temperature").empty(); };
    select(2);
    EXPECT_FALSE(QTest::qWaitFor(is_asked, 400)) << "each question would count as a time-out";
    tab->resume_plugin();
    EXPECT_TRUE(soon(is_asked));
}

// The simulated board is always held as the page asks. The page must find the errors of its sensors.
TEST_F(ImuCalibrationWindow, FindsTheErrorsOfEachSensor) {
    open_window();
    const std::vector<std::vector<int>> factory = {calibration(0), calibration(1), calibration(2),
                                                   calibration(3), calibration(4), calibration(5)};
    const auto expect_factory_values = [&](int type, int tolerance) {
        for (size_t i = 0; i < 10; ++i)
            EXPECT_NEAR(calibration(type)[i], factory[type][i], tolerance) << type << ": " << i;
    };

    button().setFocus();
    for (const char *direction : {"", "X+ ", "X- ", "Y+ ", "Y- ", "Z+ ", "Z- "})
        step(QString("Start %1Calibration").arg(direction));
    EXPECT_TRUE(returns_to("Save Calibration"));
    EXPECT_EQ(button().window()->focusWidget(), &button()) << "the space bar goes on with the next step";
    step("Save Calibration");
    EXPECT_TRUE(returns_to("Start Calibration"));
    QTest::keyClick(button().window()->focusWidget(), Qt::Key_Space); // once too often
    QTest::mouseDClick(&button(), Qt::LeftButton);                    // only the second half of a double click
    QTest::mouseRelease(&button(), Qt::LeftButton);
    EXPECT_TRUE(button().isEnabled()) << "a new calibration would overwrite the saved one";
    expect_factory_values(0, 2);
    expect_factory_values(1, 2);

    select(1);
    step("Start Calibration");
    ASSERT_TRUE(returns_to("Ready"));
    const auto is_found = [&](int axis) {
        const QString gain = find<QLabel>(pages->currentWidget(), QString("label_gain%1").arg("xyz"[axis])).text();
        return std::abs(gain.section('/', 1).toInt() - factory[2][3 + axis]) <= 2;
    };
    EXPECT_TRUE(soon([&] { return is_found(0) && is_found(1) && is_found(2); }))
        << "the board is flung around until it has been in every orientation";
    step("Ready");
    EXPECT_TRUE(returns_to("Start Calibration"));
    expect_factory_values(2, 4);
    expect_factory_values(3, 4);

    select(3);
    for (const char *axis : {"", "X ", "Y ", "Z "})
        step(QString("Start %1Calibration").arg(axis));
    step("Save Calibration");
    EXPECT_TRUE(returns_to("Start Calibration"));
    expect_factory_values(4, 2);

    EXPECT_THAT(device->requests("get_imu_temperature"), IsEmpty()) << "only the next page needs it";
    select(2);
    step("Start Calibration Low Temperature");
    step("Start Calibration High Temperature");
    step("Save Calibration");
    EXPECT_TRUE(returns_to("Start Calibration Low Temperature"));
    EXPECT_NE(calibration(5), std::vector<int>(10)) << "a bias for each temperature";
    EXPECT_NEAR(calibration(5)[3], device->get("get_imu_temperature").get<int>(), 1000);
}

TEST_F(ImuCalibrationWindow, AveragesRoundDownAndADivisorOfZeroIsNotSaved) {
    open_window();
    device->answer("set_angular_velocity_period", [] {}); // only the test sends samples
    select(3);
    step("Start Calibration");
    const std::array<std::array<int, 2>, 3> samples = {{{-1, 0}, {1, 0}, {-1, -1}}}; // first 4999 and last, per axis
    const int divisors[] = {1, 0, 1};
    for (size_t axis = 0; axis < samples.size(); ++axis) {
        device->callback("CALLBACK_ANGULAR_VELOCITY", {77, 77, 77}); // ignored: no measurement is running
        bench.hear_callbacks();
        step(QString("Start %1 Calibration").arg("XYZ"[axis]));
        bench.finish_calls();
        for (int i = 0; i < 5000; ++i) {
            json values = {5, 5, 5};
            values[axis] = samples[axis][i == 4999];
            device->callback("CALLBACK_ANGULAR_VELOCITY", values);
        }
        const QString cell = QString("label_gain%1").arg("xyz"[axis]);
        EXPECT_TRUE(bench.wait_for([&] {
            return find<QLabel>(pages->currentWidget(), cell).text() == QString("647/%1").arg(divisors[axis]);
        })) << axis;
    }
    bench.finish_calls();
    bench.take_written(*device);
    step("Save Calibration");
    EXPECT_EQ(bench.take_message(),
              "The Y-axis showed no difference. The calibration was not saved, please measure again.");
    bench.finish_calls();
    EXPECT_THAT(bench.take_written(*device), IsEmpty());
    EXPECT_TRUE(returns_to("Start Calibration"));
}

TEST_F(ImuCalibrationWindow, RepeatsAStepThatAnotherPageHasInterrupted) {
    open_window();
    step("Start Calibration");
    device->answer("set_acceleration_period", [] {}); // no samples arrive
    step("Start X+ Calibration");
    bench.finish_calls();
    EXPECT_FALSE(button().isEnabled());
    button().window()->setFocus(); // as after a click
    select(1);
    EXPECT_EQ(pages->window()->focusWidget(), pages->window()) << "a key press doesn't start a hidden measurement";
    select(0);
    EXPECT_TRUE(button().isEnabled());
    EXPECT_EQ(button().text(), "Start X+ Calibration");
}

TEST_F(ImuCalibrationWindow, TheSpaceBarRepeatsAFailedStep) {
    open_window();
    device->misbehave({.error_code = 3}, "set_calibration");
    button().setFocus();
    step("Start Calibration");
    bench.finish_calls();
    EXPECT_TRUE(returns_to("Start Calibration"));
    EXPECT_EQ(button().window()->focusWidget(), &button());
}

TEST_F(ImuCalibrationWindow, AMeasurementGoesOnWhileTheCalibrationIsExported) {
    open_window();
    select(2);
    step("Start Calibration Low Temperature");
    select(4);
    select(2);
    EXPECT_TRUE(returns_to("Start Calibration High Temperature"));
}

TEST_F(ImuCalibrationWindow, ExportsAndImports) {
    open_window();
    select(4);
    auto &text = *pages->findChild<QPlainTextEdit *>();
    click("button_export");
    ASSERT_TRUE(bench.wait_for([&] { return !text.toPlainText().isEmpty(); }));
    const std::vector<int> factory = calibration(5);
    device->set("get_calibration", std::vector<int>(10), 5);
    click("button_import");
    EXPECT_EQ(bench.take_message(), "Successfully imported calibration");
    EXPECT_EQ(calibration(5), factory);

    bench.take_written(*device);
    text.setPlainText("1: 1, 2, 3\n3: 1, 2, x");
    click("button_import");
    EXPECT_TRUE(bench.take_message().startsWith("Could not parse data"));
    device->misbehave({.error_code = 3}, "set_calibration");
    text.setPlainText("1: 1, 2, 3");
    click("button_import");
    EXPECT_TRUE(bench.take_message().startsWith("Could not import calibration: "));
    device->misbehave({.error_code = 3}, "get_calibration");
    click("button_export");
    EXPECT_TRUE(bench.take_message().startsWith("Could not read calibration from IMU Quorb: "));
    EXPECT_EQ(text.toPlainText(), "1: 1, 2, 3");
}

TEST_F(ImuCalibrationWindow, RestoresTheFactoryCalibration) {
    const QTemporaryDir resources;
    set_resources_directory(resources.path());
    open_window();
    select(4);
    auto &text = *pages->findChild<QPlainTextEdit *>();
    const struct {
        QByteArray answer, message, text;
        bool written;
    } cases[] = {
        {"HTTP/1.1 404 Not Found\r\n\r\n", "No factory calibration available", "", false},
        {"HTTP/1.1 500 Broken\r\n\r\n", "Could not download factory calibration", "", false},
        {"HTTP/1.1 200 OK\r\n\r\n" + QByteArray(100'000, '#'), "Could not download factory calibration", "", false},
        {"HTTP/1.1 200 OK\r\n\r\n1: 1, \xff, 3", "Factory calibration is malformed", "", false},
        {"HTTP/1.1 200 OK\r\n\r\n1: 1, 2", "Factory calibration is malformed",
         "# This is the factory calibration\n\n1: 1, 2", false},
        {"HTTP/1.1 200 OK\r\n\r\n<html></html>", "Factory calibration is malformed",
         "# This is the factory calibration\n\n<html></html>", false},
        {"HTTP/1.1 200 OK\r\n\r\n1: 1, 2, 3", "Successfully restored factory calibration",
         "# This is the factory calibration\n\n1: 1, 2, 3", true},
    };
    for (const auto &[answer, message, shown, written] : cases) {
        const WebServer server(answer);
        QFile addresses(resources.filePath("addresses.ini"));
        ASSERT_TRUE(addresses.open(QFile::WriteOnly));
        addresses.write("[Addresses]\nDownloadServer = http://127.0.0.1:" + QByteArray::number(server.serverPort()));
        addresses.close();
        text.clear();
        click("button_restore_factory_calibration");
        EXPECT_THAT(bench.take_message().toStdString(), testing::StartsWith(message.toStdString()));
        EXPECT_TRUE(server.request.startsWith("GET /imu_calibration/abc.txt ")) << server.request.toStdString();
        EXPECT_EQ(text.toPlainText(), shown);
        EXPECT_EQ(!bench.take_written(*device).empty(), written) << message.toStdString();
    }
    set_resources_directory(QFileInfo(get_program_path()).path());
}
