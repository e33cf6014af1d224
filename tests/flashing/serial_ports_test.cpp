#include "core/serial_ports.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include "core/resources.h"
#include "tests/support/print_qt.h"

TEST(SerialPorts, AreFilteredByUsbIdsAndDescribed) {
    const QTemporaryDir resources;
    QFile file(resources.filePath("serial_ports.ini"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write("[Board]\nPath = /dev/pts/7\nVendor = FFF1\nProduct = 6124\nDescription = Simulated, in a box\n"
               "[Linux]\nPath = /dev/pts/8\nVendor = 0xfff1\nProduct = 09e5\n"
               "Description = OXA Quorb - CDC Abstract Control Model (ACM)\n"
               "[Nameless]\nPath = /dev/pts/9\nVendor = FFF1\nProduct = 09E5\nDescription = n/a\n"
               "[Another vendor's]\nPath = /dev/pts/10\nVendor = FFF2\nProduct = 6124\n"
               "[No USB device]\nPath = /dev/ttyS0\nVendor = \nProduct = 6124\n");
    file.close();
    set_resources_directory(resources.path());

    QStringList descriptions;
    for (const SerialPort &port : get_serial_ports(0xFFF1, {}, "mine"))
        descriptions += port.path + " " + port.opaque + ": " + port.description;
    EXPECT_EQ(descriptions.join('\n'), "/dev/pts/7 mine: /dev/pts/7 - Simulated, in a box\n"
                                       "/dev/pts/8 mine: /dev/pts/8 - OXA Quorb (ACM)\n"
                                       "/dev/pts/9 mine: /dev/pts/9");
    EXPECT_EQ(get_serial_ports(0xFFF1, 0x6124).size(), 1);

    set_resources_directory(QFileInfo(get_program_path()).path());
}
