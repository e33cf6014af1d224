#include "flashing/esp8266/esp_flash.h"

#include <gmock/gmock.h>

#include <QFile>
#include <QTemporaryDir>

#include "bindings/ip_connection.h"
#include "core/resources.h"
#include "flashing/esp8266/slip_reader.h"
#include "flashing/fatal_error.h"
#include "simulator/devices/esp8266.h"
#include "simulator/simulator.h"
#include "simulator/zip_file.h"
#include "tests/support/errors.h"
#include "tests/support/print_qt.h"

using testing::ElementsAre;
using testing::StartsWith;

namespace {

// A clock that advances only in sleep().
class PatientClock : public FlashClock {
public:
    std::chrono::steady_clock::time_point now() override { return now_; }
    void sleep(milliseconds time) override { now_ += time; }

private:
    std::chrono::steady_clock::time_point now_;
};

class Steps : public FlashProgress {
public:
    void reset(const QString &title, int length) override {
        titles.push_back(QString("%1: %2").arg(title).arg(length));
        on_reset();
    }
    void update(int value) override { values.push_back(value); }

    std::vector<QString> titles;
    std::vector<int> values;
    std::function<void()> on_reset = [] {};
};

class WifiExtension : public testing::Test {
protected:
    WifiExtension() {
        connection.connect("127.0.0.1", simulator.port());
        set_resources_directory(resources.path());
        write_stub(R"({"params_start": 1074790400, "code_start": 1074790404, "code": "C0DBDCDD0055", "num_params": 1,
                       "entry": 1074790408, "data": "DBC0", "data_start": 1073643520})");
    }
    ~WifiExtension() override { set_resources_directory(QFileInfo(get_program_path()).path()); }

    void write_stub(const QByteArray &record) const {
        QFile file(resources.filePath("esp8266_stub.json"));
        if (!file.open(QIODevice::WriteOnly) || file.write(record) != record.size())
            throw std::runtime_error("Can't write the stub");
    }

    void flash(const std::vector<ArchiveMember> &members, Esp8266::Fault fault = Esp8266::NONE) {
        chip = std::make_shared<Esp8266>(fault);
        equip_esp8266(device, chip);
        ESPFlash(master, steps, clock).flash(zip_file(members));
        device.requests(); // synchronizes with the simulator's thread, which has changed the chip
    }

    QByteArray read_flash(size_t address, int size) const {
        return QByteArray(reinterpret_cast<const char *>(&chip->flash().at(address)), size);
    }

    const QTemporaryDir resources;
    Simulator simulator;
    SimulatedDevice &device = simulator.plug<QuorbMaster>("abc");
    IPConnection connection;
    QuorbMaster master{"abc", connection};
    std::shared_ptr<Esp8266> chip;
    PatientClock clock;
    Steps steps;
};

TEST_F(WifiExtension, HasTheFirmwareAfterFlashing) {
    QByteArray program(57344, 0); // the byte counts in the answers reach 0xC000, where 0xC0 has to be escaped
    for (int i = 0; i < program.size(); ++i)
        program[i] = char(i * 7 + i / 256);
    const QByteArray boot = "\xE9\x01\x02\x03" + QByteArray(996, 'b');
    flash({{"0x10000.bin", program}, {"0.bin", boot}, {"4096.bin", "\xE9\x01\x02\x03"}});

    EXPECT_EQ(read_flash(0x10000, program.size()), program);
    EXPECT_EQ(read_flash(0, 4096), QByteArray("\xE9\x01\x00\x40", 4) + boot.mid(4) + QByteArray(3096, '\xFF'));
    EXPECT_EQ(read_flash(4096, 4096), "\xE9\x01\x02\x03" + QByteArray(4092, '\xFF'));
    EXPECT_TRUE(chip->runs_firmware());
    EXPECT_THAT(chip->memory(),
                ElementsAre(testing::Pair(1073643520, Bytes{0xDB, 0xC0}),
                            testing::Pair(1074790400, Bytes{0, 0, 0, 0, 0xC0, 0xDB, 0xDC, 0xDD, 0, 0x55})));

    EXPECT_THAT(steps.titles, ElementsAre("Writing flash section 1 of 3: 56", "Writing flash section 2 of 3: 4",
                                          "Writing flash section 3 of 3: 4"));
    EXPECT_EQ(steps.values.size(), 58 + 6 + 6);
    EXPECT_THAT(std::vector(steps.values.end() - 6, steps.values.end()), ElementsAre(0, 1, 2, 3, 4, 4));
}

TEST_F(WifiExtension, RejectsInvalidFirmwareFiles) {
    const std::vector<std::pair<ArchiveMember, const char *>> cases = {
        {{"readme.txt", "text"}, R"("readme.txt" in the firmware file is not a valid flash address)"},
        {{"-4096.bin", "x"}, R"("-4096.bin" in the firmware file is not a valid flash address)"},
        {{"0x1001.bin", "x"}, R"("0x1001.bin" in the firmware file is not a valid flash address)"},
        {{"0x100000000.bin", "x"}, R"("0x100000000.bin" in the firmware file is not a valid flash address)"},
        {{"0xFFFFF000.bin", QByteArray(5000, 'x')},
         R"("0xFFFFF000.bin" in the firmware file is not a valid flash address)"},
        {{"0x1000.bin", ""}, R"("0x1000.bin" in the firmware file is empty)"},
    };
    for (const auto &[member, message] : cases)
        EXPECT_EQ(message_of([&] { flash({{"0.bin", "fine"}, member}); }), message);
    EXPECT_THROW(flash({}), FatalError);

    write_stub("{}");
    EXPECT_THAT(message_of([&] { flash({{"0.bin", "fine"}}); }), StartsWith("The flasher for the ESP8266"));
    QFile::remove(resources.filePath("esp8266_stub.json"));
    EXPECT_THAT(message_of([&] { flash({{"0.bin", "fine"}}); }), StartsWith("Could not read the flasher"));
    EXPECT_TRUE(device.requests().empty());
}

TEST_F(WifiExtension, CanBeFlashedAgainAfterAFailure) {
    const std::vector<ArchiveMember> firmware = {{"0.bin", QByteArray(4096, 'x')}};
    const std::pair<Esp8266::Fault, const char *> cases[] = {
        {Esp8266::SILENT, "Failed to connect to ESP8266"},
        {Esp8266::REFUSES_TO_WRITE, "Write failure, status: 1"},
        {Esp8266::STOPS_WRITING, "The flasher has stopped writing"},
        {Esp8266::WRONG_DIGEST, "Digest mismatch: expected 20439F79E4E9DC95BE34B21029221F80, "
                                "got 21439F79E4E9DC95BE34B21029221F80"},
    };
    for (const auto &[fault, message] : cases) {
        EXPECT_EQ(message_of([&] { flash(firmware, fault); }), message);
        flash(firmware);
        EXPECT_EQ(read_flash(0, 4096), firmware[0].data);
    }

    // The Master Quorb fails during the transfer.
    for (const auto &[function, message] : {std::pair("write_wifi2_serial_port", "Failed to write data"),
                                            std::pair("read_wifi2_serial_port", "Failed to read data")}) {
        steps.on_reset = [&] { device.misbehave({.error_code = 3}, function); };
        EXPECT_EQ(message_of([&] { flash(firmware); }), message);
        device.misbehave({});
    }
    steps.on_reset = [] {};
    flash(firmware);
}

TEST_F(WifiExtension, RejectsInvalidPackets) {
    const std::pair<Bytes, const char *> cases[] = {
        {{}, "Timed out waiting for packet header"},
        {{0xC0, 1, 2}, "Timed out waiting for packet content"},
        {{1, 0xC0}, "Invalid head of packet (0x01)"},
        {{0xC0, 0xDB, 0xC0}, "Invalid SLIP escape (0xdbc0)"},
    };
    for (const auto &[bytes, message] : cases) {
        device.answer("read_wifi2_serial_port", [rest = bytes]() mutable {
            const Bytes data = std::exchange(rest, {});
            return json{{"data", data}, {"result", data.size()}};
        });
        QNSerial port(master, clock);
        EXPECT_EQ(message_of([&] { SlipReader(port).read_packet(); }), message);
    }
}

} // namespace
