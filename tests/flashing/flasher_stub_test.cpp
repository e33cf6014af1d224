#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <QCryptographicHash>
#include <QFile>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

#include "bindings/ip_connection.h"
#include "flashing/esp8266/esp_flash.h"
#include "simulator/simulator.h"
#include "simulator/zip_file.h"
#include "tests/support/errors.h"

namespace {

class NoProgress : public FlashProgress {
    void reset(const QString &, int) override {}
    void update(int) override {}
};

// An emulated ESP8266 with its loader running.
class Chip : public QProcess {
public:
    explicit Chip(const QString &folder) {
        socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, line_);
        setProcessChannelMode(QProcess::ForwardedErrorChannel);
        start(ESP8266_CHIP, {folder});
        ::close(line_[1]);
        char greeting;
        recv(line_[0], &greeting, 1, 0); // returns 0 if the chip can't start
    }
    ~Chip() override {
        kill();
        waitForFinished();
        ::close(line_[0]);
    }

    void connect_to(SimulatedDevice &master) {
        master.answer("start_wifi2_bootloader", [] { return 0; });
        master.answer("write_wifi2_serial_port", [this](const json &written) {
            const Bytes data = written["data"];
            return send(line_[0], data.data(), written["length"], MSG_NOSIGNAL) < 0 ? -1 : 0;
        });
        master.answer("read_wifi2_serial_port", [this] {
            uint8_t data[60];
            const ssize_t size = std::max<ssize_t>(0, recv(line_[0], data, sizeof data, MSG_DONTWAIT));
            return json{{"data", Bytes(data, data + size)}, {"result", size}};
        });
    }

protected:
    void setupChildProcess() override {
        dup2(line_[1], STDIN_FILENO);
        dup2(line_[1], STDOUT_FILENO);
    }

private:
    int line_[2];
};

// Runs the program built from resources/sources/esp8266_stub on an emulated chip.
TEST(FlasherStub, WritesTheFlashMemoryOfTheChip) {
    for (const char *tool : {"qemu-system-xtensa", "xtensa-lx106-elf-gcc"}) {
        if (QStandardPaths::findExecutable(tool).isEmpty())
            GTEST_SKIP() << "Needs " << tool << ", from the Debian packages qemu-system-misc and gcc-xtensa-lx106.";
    }
    Simulator simulator;
    SimulatedDevice &device = simulator.plug<QuorbMaster>("abc");
    IPConnection connection;
    connection.connect("127.0.0.1", simulator.port());
    NoProgress progress;
    ESPFlash flasher(QuorbMaster("abc", connection), progress);

    QByteArray program;
    while (program.size() < 13 * 4096)
        program += QCryptographicHash::hash(program, QCryptographicHash::Sha256);
    const QTemporaryDir folder;
    {
        Chip chip(folder.path());
        chip.connect_to(device);
        flasher.flash(zip_file({{"0x3000.bin", QByteArray(4096, 0)}, {"0x1000.bin", program}, {"0.bin", "boot"}}));
        EXPECT_TRUE(chip.waitForFinished()); // a restart ends the emulator
        EXPECT_EQ(chip.exitCode(), 0);
    }
    QFile flash(folder.filePath("flash"));
    ASSERT_TRUE(flash.open(QIODevice::ReadOnly));
    EXPECT_EQ(flash.read(4096), "boot" + QByteArray(4092, '\xFF'));
    EXPECT_EQ(flash.read(program.size()), program);

    Chip chip(folder.path());
    chip.connect_to(device);
    EXPECT_EQ(message_of([&] { flasher.flash(zip_file({{"0x400000.bin", "beyond the end"}})); }),
              "Write failure, status: 1");
}

} // namespace
