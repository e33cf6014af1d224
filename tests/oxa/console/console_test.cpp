#include <gtest/gtest.h>

#include <QComboBox>
#include <QFile>
#include <QPushButton>
#include <QSerialPort>
#include <QTemporaryDir>

#include "bindings/quorb_oxa.h"
#include "core/resources.h"
#include "oxa/console/terminal_widget.h"
#include "tests/oxa/console/serial_host.h"
#include "tests/support/print_qt.h"
#include "tests/support/tab_bench.h"

namespace {

struct Console : testing::Test {
    Console() {
        bench.simulator.plug<QuorbOXA>("oxa");
        PluginBase *tab = bench.open("oxa");
        bench.wait_for([&] { return tab->findChild<QWidget *>("tab_console") != nullptr; });
        page = tab->findChild<QWidget *>("tab_console");
        ports = page->findChild<QComboBox *>("combo_serial_port");
        connect = page->findChild<QPushButton *>("connect_button");
        terminal = page->findChild<oxa::TerminalWidget *>();
    }
    ~Console() override { set_resources_directory(QFileInfo(get_program_path()).path()); }

    // Lists these ports as if boards were plugged into this computer.
    void list_ports(const QStringList &paths) {
        QFile file(resources.filePath("serial_ports.ini"));
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        for (const QString &path : paths)
            file.write(QString("[%1]\nPath = %1\nVendor = 16D0\nProduct = 09E5\n"
                               "Description = OXA Quorb - CDC Abstract Control Model (ACM)\n")
                           .arg(path)
                           .toUtf8());
        file.close();
        set_resources_directory(resources.path());
        page->findChild<QPushButton *>("refresh_button")->click();
    }

    void connect_to(const SerialHost &host) {
        list_ports({host.port()});
        ports->setCurrentIndex(2);
        connect->click();
    }

    const QTemporaryDir resources;
    SerialHost host;
    TabBench bench;
    QWidget *page;
    QComboBox *ports;
    QPushButton *connect;
    oxa::TerminalWidget *terminal;
};

} // namespace

TEST_F(Console, OffersThePortsOfBoards) {
    list_ports({});
    EXPECT_EQ(ports->currentText(), "No serial port found");
    EXPECT_FALSE(ports->isEnabled());
    EXPECT_FALSE(connect->isEnabled());

    list_ports({"/dev/one", "/dev/two"});
    EXPECT_EQ(ports->currentText(), "Select...");
    EXPECT_TRUE(ports->isEnabled());
    EXPECT_FALSE(connect->isEnabled());
    ports->setCurrentIndex(3);
    EXPECT_EQ(ports->currentText(), "/dev/two - OXA Quorb (ACM)");
    EXPECT_TRUE(connect->isEnabled());

    list_ports({"/dev/two"});
    EXPECT_EQ(ports->currentText(), "/dev/two - OXA Quorb (ACM)");
    EXPECT_TRUE(connect->isEnabled());
    list_ports({"/dev/one"});
    EXPECT_EQ(ports->currentText(), "Select...");
    EXPECT_FALSE(connect->isEnabled());
}

TEST_F(Console, ConnectsUntilTheTabCloses) {
    EXPECT_FALSE(terminal->isEnabled());
    connect_to(host);
    EXPECT_EQ(connect->text(), "Disconnect");
    EXPECT_FALSE(ports->isEnabled());
    EXPECT_TRUE(terminal->isEnabled());
    QTest::keyClicks(terminal, "one");
    EXPECT_EQ(host.read_until("one"), "one");

    connect->click();
    EXPECT_EQ(connect->text(), "Connect");
    EXPECT_TRUE(ports->isEnabled());
    EXPECT_FALSE(terminal->isEnabled());

    const auto is_free = [&] {
        QSerialPort port(host.port());
        return port.open(QSerialPort::ReadWrite);
    };
    EXPECT_TRUE(bench.wait_for(is_free));
    connect->click();
    QTest::keyClicks(terminal, "two");
    EXPECT_EQ(host.read_until("two"), "two");
    EXPECT_FALSE(is_free());
    bench.close("oxa");
    EXPECT_TRUE(bench.wait_for(is_free));
}

TEST_F(Console, ShowsWhyItCantConnect) {
    QSerialPort other_program(host.port());
    ASSERT_TRUE(other_program.open(QSerialPort::ReadWrite));
    connect_to(host);
    EXPECT_EQ(bench.take_message(),
              "Could not connect to serial console:\n\nDevice or resource busy\n\n"
              "Maybe some other process is currently probing the serial port. Please try again later.");
    EXPECT_EQ(connect->text(), "Connect");
    EXPECT_FALSE(terminal->isEnabled());

    list_ports({"/dev/no_such_port"});
    ports->setCurrentIndex(2);
    connect->click();
    EXPECT_EQ(bench.take_message(), "Could not connect to serial console:\n\nNo such file or directory");
    EXPECT_TRUE(ports->isEnabled());
}
