#include "flashing/module_access.h"

#include <gmock/gmock.h>

#include "bindings/error.h"
#include "bindings/quorb_master.h"
#include "bindings/quorblet_temperature.h"
#include "bindings/quorblet_temperature_v2.h"
#include "bindings/uid.h"
#include "flashing/flash_tasks.h"
#include "simulator/firmware_image.h"
#include "simulator/simulator.h"
#include "simulator/zip_file.h"
#include "tests/support/errors.h"
#include "tests/support/print_qt.h"

namespace {

using Module = QuorbletTemperatureV2;

constexpr std::array<uint8_t, 3> NEWER{2, 5, 0};

QByteArray to_qt(const Bytes &bytes) {
    return {reinterpret_cast<const char *>(bytes.data()), int(bytes.size())};
}

QByteArray archive(const FirmwareImage &image) {
    return zip_file(
        {{"readme", "firmware"}, {"temperature-firmware.bin", to_qt(image.make())}, {"firmware.bin", "no"}});
}

struct Steps : FlashProgress {
    void reset(const QString &title, int length) override { titles += QString("%1 (%2)").arg(title).arg(length); }
    void update(int) override {}
    QStringList titles;
};

class ModuleAccessTest : public testing::Test {
protected:
    ModuleAccessTest() { connection.connect("127.0.0.1", simulator.port()); }

    // Returns the error message for the user, or "done".
    QString write(const ModuleAccess &access, const QByteArray &file) {
        steps.titles.clear();
        try {
            write_quorblet_plugin(access, file, "it", steps);
        } catch (const TaskFailure &failure) {
            return failure.title + ": " + failure.text;
        }
        return "done";
    }

    // Returns the indices of the 64-byte packets that were written since the last call.
    std::vector<int> take_packets(SimulatedDevice &device) {
        std::vector<int> packets;
        const auto requests = device.requests("set_write_firmware_pointer");
        for (; seen < requests.size(); ++seen)
            packets.push_back(requests[seen].values.get<int>() / 64);
        return packets;
    }

    static std::vector<int> range(int first, int end) {
        std::vector<int> numbers;
        for (int i = first; i < end; ++i)
            numbers.push_back(i);
        return numbers;
    }

    Simulator simulator;
    SimulatedDevice &master = simulator.plug<QuorbMaster>("6abc");
    IPConnection connection;
    Steps steps;
    size_t seen = 0;
};

} // namespace

TEST_F(ModuleAccessTest, WritesOnlyUsedPagesUnlessTheRestOfTheFlashIsNotEmpty) {
    SimulatedDevice &device = simulator.plug<Module>("T1", {.parent = "6abc"});
    const ModuleAccess access = Module("T1", connection);
    const FirmwareImage image{Module::DEVICE_IDENTIFIER, NEWER, 12, 3};

    EXPECT_EQ(write(access, archive(image)), "done");
    std::vector<int> expected = range(0, 12);
    std::ranges::copy(range(44, 48), std::back_inserter(expected));
    EXPECT_EQ(take_packets(device), expected);
    EXPECT_EQ(device.flash(), image.make());
    EXPECT_EQ(device.firmware(), NEWER);
    EXPECT_EQ(steps.titles, QStringList({"Starting bootloader mode (0)", "Writing plugin: it (16)",
                                         "Changing from bootloader mode to firmware mode (0)"}));

    device.write_flash(5 * FirmwareImage::PAGE, {1, 2, 3}); // left over from a longer firmware
    EXPECT_EQ(write(access, archive(image)), "done");
    std::ranges::copy(range(0, 48), std::back_inserter(expected));
    EXPECT_EQ(take_packets(device), expected);
    EXPECT_EQ(device.flash(), image.make());
    EXPECT_EQ(steps.titles.mid(3), QStringList({"Writing plugin (second try): it (48)",
                                                "Changing from bootloader mode to firmware mode (second try) (0)"}));

    EXPECT_EQ(write(access, archive({Module::DEVICE_IDENTIFIER, NEWER, 12, 12})), "done");
    EXPECT_EQ(take_packets(device), range(0, 48));
}

TEST_F(ModuleAccessTest, ReportsFailuresOfACoprocessorAndCanRetry) {
    connection.set_timeout(0.05);
    const QByteArray good = archive({Module::DEVICE_IDENTIFIER, NEWER});
    const auto refuse = [](const std::string &function, int after) {
        return [=](SimulatedDevice &device) {
            device.answer(function, [count = after]() mutable -> int {
                if (count-- > 0)
                    return 0;
                throw Refusal{3};
            });
        };
    };
    const auto status = [](int status) {
        return [=](SimulatedDevice &device) {
            device.answer("set_bootloader_mode", [&device, status](int mode) {
                device.set("get_bootloader_mode", 0);
                return mode == 0 ? 0 : status;
            });
        };
    };
    const struct {
        QByteArray file;
        std::function<void(SimulatedDevice &)> fault;
        QString message;
    } cases[] = {
        {"", {}, "Could not read plugin file"},
        {"no archive", {}, "Could not read \\*.zbin file: .+"},
        {zip_file({{"firmware.txt", "text"}}), {}, "Could not find firmware in \\*.zbin file"},
        {zip_file({{"firmware.bin", QByteArray(4096, 'x')}}), {}, "Could not find magic number in firmware"},
        {good, refuse("set_bootloader_mode", 0), "Device did not enter bootloader mode in 2.5 seconds"},
        {good, refuse("get_bootloader_mode", 0), "Device did not enter bootloader mode in 2.5 seconds"},
        {good, refuse("write_firmware", 9), "Could not write plugin: .+"},
        {archive({216, NEWER}),
         {},
         "Could not change from bootloader mode to firmware mode: "
         "Device identifier incorrect \\(Error 4\\)"},
        {good, status(1), ".*: Invalid mode \\(Error 1\\)"},
        {good, status(3), ".*: Entry function not present \\(Error 3\\)"},
        {good, status(5), ".*: CRC Mismatch \\(Error 5, second try\\)"},
        {good, status(77), ".*: Error 77"},
        {good, status(2), "Device did not enter firmware mode in 2.5 seconds"},
    };
    uint64_t number = 1000;
    for (const auto &[file, fault, message] : cases) {
        const std::string uid = base58encode(++number);
        SimulatedDevice &device = simulator.plug<Module>(uid);
        if (fault)
            fault(device);
        const ModuleAccess access = Module(uid, connection);
        EXPECT_THAT(write(access, file).toStdString(), testing::MatchesRegex("Quorblet: " + message.toStdString()));
        EXPECT_NE(device.firmware(), NEWER);
        if (!fault) {
            EXPECT_EQ(write(access, good), "done") << message.toStdString();
            EXPECT_EQ(device.firmware(), NEWER);
        }
    }
}

TEST_F(ModuleAccessTest, RepeatsALostPacket) {
    SimulatedDevice &device = simulator.plug<Module>("T1");
    device.misbehave({.error_code = 3, .requests = 1}, "write_firmware");
    EXPECT_EQ(write(Module("T1", connection), archive({Module::DEVICE_IDENTIFIER, NEWER})), "done");
    EXPECT_EQ(device.firmware(), NEWER);
}

TEST_F(ModuleAccessTest, WritesClassicPluginsThroughThePortOfTheBoard) {
    SimulatedDevice &device = simulator.plug<QuorbletTemperature>("T1", {.parent = "6abc", .position = 'b'});
    const QuorbMaster board("6abc", connection);
    const ModuleAccess access = ParentPort{board, 'b', &connection};
    QByteArray plugin = to_qt(FirmwareImage{QuorbletTemperature::DEVICE_IDENTIFIER, NEWER}.make());
    plugin = plugin.leftJustified(4084, 'x');

    EXPECT_EQ(write(access, plugin), "done");
    EXPECT_EQ(to_qt(master.flash('b')), plugin + QByteArray(12, 0));
    EXPECT_EQ(steps.titles, QStringList({"Writing plugin: it (128)", "Verifying written plugin: it (128)"}));
    board.reset();
    EXPECT_TRUE(simulator.wait_for([&] { return device.firmware() == NEWER; }));

    const size_t requests = master.requests().size();
    EXPECT_EQ(
        write(access, plugin + 'x'),
        "Quorblet: Could not write Quorblet plugin: Plugin is larger than 4084 bytes (the maximum plugin size for "
        "classic Quorblets).");
    EXPECT_EQ(write(access, ""), "Quorblet: Could not read plugin file");
    EXPECT_EQ(master.requests().size(), requests);

    connection.set_timeout(0.1);
    master.misbehave({.silent = true}, "read_quorblet_plugin");
    EXPECT_EQ(write(access, "short"), "Quorblet: Could not read Quorblet plugin back for verification: Timeout");
    master.misbehave({.error_code = 1}, "write_quorblet_plugin");
    EXPECT_EQ(write(access, "short"), "Quorblet: Could not write Quorblet plugin: Invalid parameter");
    master.misbehave({});
    master.answer("read_quorblet_plugin", [] { return Bytes(32, 's'); });
    EXPECT_EQ(write(access, "short"), "Quorblet: Could not flash Quorblet plugin: Verification error");
}

TEST_F(ModuleAccessTest, LetsKvxModulesCopyTheirFirmware) {
    SimulatedDevice &device = simulator.plug<KVXUnknown>("K1", {.identifier = 2001});
    const ModuleAccess access = KVXUnknown("K1", connection);
    const FirmwareImage image{2001, NEWER};
    const QByteArray whole = to_qt(image.make());

    EXPECT_EQ(write(access, zip_file({{"firmware.bin", whole + "odd"}})), "done");
    EXPECT_EQ(to_qt(device.flash()), whole + "odd" + QByteArray(61, 0));
    EXPECT_TRUE(simulator.wait_for([&] { return device.firmware() == NEWER; }));

    EXPECT_EQ(write(access, "no archive").left(38), "Quorblet: Could not read *.zbin file: ");
    EXPECT_EQ(write(access, zip_file({{"firmware.bin", ""}})), "KVX Module: Could not find firmware in *.zbin file");
    EXPECT_EQ(write(access, archive({2002, NEWER})),
              "Quorblet: Could not flash firmware: Device identifier incorrect (Error 1)");
    QByteArray damaged = whole;
    damaged[100] = char(damaged[100] + 1);
    EXPECT_EQ(write(access, zip_file({{"firmware.bin", damaged}})),
              "Quorblet: Could not flash firmware: CRC mismatch (Error 4)");
    device.answer("copy_firmware", [] { return 9; });
    EXPECT_EQ(write(access, archive(image)), "Quorblet: Could not flash firmware: Error 9");
    device.misbehave({.error_code = 3}, "write_firmware");
    EXPECT_THAT(write(access, archive(image)).toStdString(),
                testing::StartsWith("KVX Module: Could not write firmware: "));
}

TEST_F(ModuleAccessTest, ReadsAndWritesUids) {
    simulator.plug<Module>("T1", {.parent = "6abc"});
    simulator.plug<QuorbletTemperature>("T2", {.parent = "6abc", .position = 'c'});
    const QuorbMaster board("6abc", connection);
    const std::pair<const char *, ModuleAccess> modules[] = {{"new1", Module("T1", connection)},
                                                             {"new2", ParentPort{board, 'c', &connection}}};
    for (const auto &[uid, access] : modules) {
        EXPECT_EQ(base58encode(read_uid(access))[0], 'T');
        write_uid(access, uint32_t(base58decode(uid)));
        EXPECT_EQ(base58encode(read_uid(access)), uid);
    }
    board.reset();
    for (const char *uid : {"new1", "new2"}) {
        EXPECT_TRUE(simulator.wait_for([&] { return message_of([&] { simulator.device(uid); }).empty(); }));
        EXPECT_EQ(Module(uid, connection).get_identity().connected_uid, "6abc");
    }
}
