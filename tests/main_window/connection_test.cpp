#include "tests/main_window/window_fixture.h"

#include <future>

#include <QAccessible>
#include <QSignalSpy>

#include "bindings/quorb_master.h"
#include "bindings/quorblet_dual_button.h"
#include "core/async_call.h"
#include "core/host_infos.h"
#include "tests/bindings/scripted_peer.h"

using testing::ElementsAre;
using State = Connection::State;

namespace {

// Without a window, so that the test decides when events are processed.
class LossTest : public testing::Test {
protected:
    explicit LossTest(const QString &secret = {}) {
        async_start_thread();
        simulator.set_secret(secret.toStdString());
        host = {"127.0.0.1", simulator.port(), !secret.isEmpty(), secret};
        connection.connect_to(host);
        EXPECT_SOON(count_requests("enumerate") == 1);
    }
    ~LossTest() override {
        connection.do_disconnect();
        async_stop_thread();
    }

    // Returns when reconnecting begins: the loss has been reported, but the GUI thread hasn't processed it yet.
    void lose_connection() {
        simulator.refuse_connections(true);
        simulator.close_connections();
        while (connection.ipcon().get_connection_state() != IPConnection::CONNECTION_STATE_PENDING)
            QTest::qSleep(1);
    }

    int count_requests(const std::string &function) {
        return int(std::ranges::count(simulator.requests(), function, &Request::function));
    }

    Simulator simulator;
    HostInfo host;
    Connection connection;
};

// The daemon requires a secret, so devices are enumerated only after the authentication.
class AuthenticationTest : public LossTest {
protected:
    AuthenticationTest() : LossTest("sesame") {}
    ~AuthenticationTest() override { EXPECT_EQ(failures.size(), 0) << "the secret was right"; }

    QSignalSpy failures{&connection, &Connection::failed};
};

} // namespace

TEST_F(LossTest, ShowsBeforeReconnectingHasBegun) {
    lose_connection();
    connection.ipcon().set_auto_reconnect(false); // as if the reconnecting thread hadn't run yet
    EXPECT_SOON(connection.state() == State::pending);
}

TEST_F(LossTest, ADisconnectByTheUserWinsOverReconnecting) {
    lose_connection();
    connection.do_disconnect();
    const QSignalSpy changes(&connection, &Connection::state_changed);
    QCoreApplication::processEvents();
    EXPECT_EQ(connection.state(), State::disconnected);
    EXPECT_EQ(changes.size(), 0);
}

TEST_F(AuthenticationTest, ALateAnswerIsNotARefusal) {
    for (const bool is_reconnect : {true, false}) {
        const int enumerations = count_requests("enumerate"), questions = count_requests("get_authentication_nonce");
        connection.ipcon().set_timeout(0);
        if (is_reconnect) {
            simulator.close_connections();
        } else {
            connection.do_disconnect();
            connection.connect_to(host);
        }
        EXPECT_SOON(count_requests("get_authentication_nonce") > questions);
        connection.ipcon().set_timeout(3600);
        EXPECT_SOON(count_requests("enumerate") > enumerations);
        EXPECT_EQ(connection.state(), State::connected);
    }
}

TEST_F(AuthenticationTest, BeginsAnewWithEachConnection) {
    connection.ipcon().set_timeout(3600);
    simulator.set_manners({.stop_reading = true});
    simulator.close_connections();
    EXPECT_SOON(connection.state() == State::pending && simulator.client_count() == 1);
    simulator.set_manners({});
    simulator.close_connections();
    EXPECT_SOON(count_requests("enumerate") == 2);
    EXPECT_EQ(connection.state(), State::connected);
}

TEST_F(AuthenticationTest, DoesNotDelayADisconnect) {
    connection.do_disconnect();
    connection.ipcon().set_timeout(3600);
    simulator.set_manners({.stop_reading = true});
    connection.connect_to(host);
    EXPECT_SOON(connection.state() == State::connected);
    connection.do_disconnect();
    simulator.set_manners({});
    connection.connect_to(host);
    EXPECT_SOON(count_requests("enumerate") == 2);
}

// A daemon whose authentication is disabled does so.
TEST(Authentication, FailsWhenTheDaemonClosesAtTheFirstRequest) {
    async_start_thread();
    ScriptedPeer daemon;
    const auto closing = std::async(std::launch::async, [&daemon] {
        for (int i = 0; i < 3; ++i) {
            ScriptedPeer::Session session = daemon.accept();
            session.receive();
            session.close();
        }
    });
    Connection connection;
    const QSignalSpy failures(&connection, &Connection::failed);
    connection.connect_to({"127.0.0.1", daemon.port(), true, "sesame"});
    EXPECT_SOON(failures.size() == 1);
    EXPECT_EQ(failures.value(0).value(0),
              "Could not authenticate. Check secret and ensure authentication for Quorb Daemon is enabled.");
    EXPECT_EQ(connection.state(), State::disconnected);
    async_stop_thread();
}

class ConnectionTest : public WindowTest {
protected:
    ConnectionTest() {
        simulator.plug<QuorbMaster>("6abc", {.position = '0'});
        simulator.plug<QuorbletDualButton>("xyz", {.parent = "6abc", .position = 'b', .firmware = {2, 0, 1}});
    }
};

TEST_F(ConnectionTest, ShowsTheDevicesOfAConnection) {
    open();
    EXPECT_EQ(text("button_connect"), "Connect");
    EXPECT_TRUE(find<QLabel>("label_default_port")->isVisible());
    connect_to_simulator(2);
    EXPECT_FALSE(find<QComboBox>("combo_host")->isEnabled());
    EXPECT_TRUE(rows()[0].endsWith("|6abc|0|2.4.10"));
    EXPECT_EQ(rows()[1], "  Dual Button Quorblet|xyz|B|2.0.1");
    EXPECT_THAT(tabs(), testing::Contains("Dual Button Quorblet"));
    QTest::mouseDClick(find<QWidget>("button_connect"), Qt::LeftButton); // only the second half of a double click
    QTest::mouseRelease(find<QWidget>("button_connect"), Qt::LeftButton);
    EXPECT_EQ(text("button_connect"), "Disconnect");

    click("button_connect");
    EXPECT_EQ(text("button_connect"), "Connect");
    EXPECT_THAT(rows(), ElementsAre());
    EXPECT_THAT(tabs(), ElementsAre());
}

TEST_F(WindowTest, SaysThatNoDeviceAnswers) {
    open();
    connect_to_simulator(0);
    auto *reason = find<QLabel>("label_no_device");
    EXPECT_FALSE(reason->isVisible()) << "they may be on their way";
    EXPECT_SOON(reason->isVisible());
    const auto read_aloud = [tree = find<QTreeView>("tree_devices")] {
        return QAccessible::queryAccessibleInterface(tree)->text(QAccessible::Description);
    };
    EXPECT_TRUE(read_aloud().startsWith("No device has answered."));
    simulator.plug<QuorbletDualButton>("xyz", {.parent = "6abc", .position = 'b'});
    EXPECT_SOON(!reason->isVisible());
    EXPECT_EQ(read_aloud(), "");
}

TEST_F(ConnectionTest, SaysWhyItCannotConnect) {
    open();
    simulator.refuse_connections(true);
    find<QAbstractButton>("check_use_different_port")->setChecked(true);
    find<QSpinBox>("spin_port")->setValue(simulator.port());
    find<QWidget>("spin_port")->setFocus();
    QDialog other;
    QLineEdit field(&other);
    other.show();
    EXPECT_SOON(field.hasFocus()); // the user doesn't wait for the answer
    QTest::keyClick(find<QWidget>("spin_port"), Qt::Key_Return);
    EXPECT_FALSE(window->isEnabled());
    EXPECT_EQ(text("button_connect"), "Connecting...");
    EXPECT_THAT(take_message().toStdString(),
                testing::StartsWith("An connection error occurred. Please check host, check "
                                    "port and ensure that Quorb Daemon is running:\n\n"));
    EXPECT_TRUE(window->isEnabled());
    EXPECT_EQ(text("button_connect"), "Connect");
    EXPECT_EQ(window->focusWidget(), find<QWidget>("spin_port")) << "Return tries again";
}

TEST_F(ConnectionTest, AuthenticatesAgainAfterALoss) {
    simulator.set_secret("open sesame");
    open();
    click("check_use_authentication");
    type("edit_secret", "open");
    find<QAbstractButton>("check_use_different_port")->setChecked(true);
    find<QSpinBox>("spin_port")->setValue(simulator.port());
    click("button_connect");
    EXPECT_EQ(take_message(),
              "Could not authenticate. Check secret and ensure authentication for Quorb Daemon is enabled.");
    EXPECT_EQ(text("button_connect"), "Connect");

    type("edit_secret", "open sesame");
    QTest::keyClick(find<QWidget>("edit_secret"), Qt::Key_Return);
    EXPECT_SOON(rows().size() == 2);

    simulator.set_secret("changed");
    simulator.close_connections();
    EXPECT_EQ(take_message(), "Could not authenticate after auto-reconnect. Check secret and ensure authentication for "
                              "Quorb Daemon is enabled.");
    EXPECT_EQ(text("button_connect"), "Connect");
    EXPECT_THAT(tabs(), ElementsAre());

    find<QLineEdit>("edit_secret")->setText("schlüssel");
    click("button_connect");
    EXPECT_EQ(take_message(), "Authentication secret cannot contain non-ASCII characters.");
}

TEST_F(ConnectionTest, TabsArePausedWhileTheConnectionIsLost) {
    open();
    connect_to_simulator(2);
    auto *tab_widget = window->findChild<QTabWidget *>();
    tab_widget->setCurrentIndex(2);

    simulator.refuse_connections(true);
    simulator.close_connections();
    EXPECT_SOON(text("button_connect") == "Abort Auto-Reconnect");
    EXPECT_EQ(tab_widget->currentIndex(), 0);
    EXPECT_FALSE(tab_widget->isTabEnabled(1));
    EXPECT_TRUE(tab_widget->isTabEnabled(0));
    window->show_plugin("xyz");
    EXPECT_EQ(tab_widget->currentIndex(), 0);

    simulator.refuse_connections(false);
    EXPECT_SOON(text("button_connect") == "Disconnect");
    EXPECT_EQ(tab_widget->currentIndex(), 2);
    EXPECT_TRUE(tab_widget->isTabEnabled(1));
    EXPECT_EQ(find<QLabel>("label_auto_reconnects")->text(), "Auto-Reconnect Count: 1");

    simulator.refuse_connections(true);
    simulator.close_connections();
    EXPECT_SOON(text("button_connect") == "Abort Auto-Reconnect");
    tab_widget->setCurrentIndex(0);
    click("button_connect");
    EXPECT_EQ(text("button_connect"), "Connect");
    EXPECT_FALSE(find<QLabel>("label_auto_reconnects")->isVisible());
}

TEST_F(ConnectionTest, GivesUpAfterFourLossesInARow) {
    open();
    connect_to_simulator(2);
    // The viewer gives up after four losses within one second, which may take more attempts on a slow machine.
    EXPECT_SOON((simulator.close_connections(), window->findChild<QMessageBox *>() != nullptr));
    EXPECT_EQ(take_message(), "Stopped automatic reconnecting due to multiple connection errors in a row.");
    EXPECT_EQ(text("button_connect"), "Connect");
    EXPECT_TRUE(find<QLabel>("label_auto_reconnects")->isVisible());
    EXPECT_THAT(tabs(), ElementsAre());
}

TEST_F(ConnectionTest, TheEndOfTheProgramSavesTheHosts) {
    open();
    connect_to_simulator(2);
    window->close();
    EXPECT_FALSE(window->isVisible());
    EXPECT_SOON(simulator.client_count() == 0);
    EXPECT_EQ(get_host_infos(10).front().host, "127.0.0.1");
    EXPECT_EQ(get_host_infos(10).front().port, simulator.port());
}
