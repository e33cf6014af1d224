#include "flashing/samba.h"

#include <gmock/gmock.h>

#include "core/imu_calibration_text.h"
#include "core/job.h"
#include "flashing/imu_calibration_block.h"
#include "simulator/samba_board.h"
#include "tests/support/errors.h"

namespace {

const FlashChip::Kind &SMALL_CHIP = FlashChip::find_kind("SAM3S2B");

QByteArray firmware_of(int size) {
    QByteArray firmware;
    for (int i = 0; i < size; ++i)
        firmware += char(i * 7 + i / 256);
    return firmware;
}

QByteArray flash_of(SambaBoard &board) {
    const auto flash = board.use([](FlashChip &chip) { return chip.flash; });
    return QByteArray(reinterpret_cast<const char *>(flash.data()), int(flash.size()));
}

std::string flash(SambaBoard &board, const QByteArray &firmware, const QByteArray &calibration = {}) {
    return message_of([&] { SAMBA(QString::fromStdString(board.port())).flash(firmware, calibration, true); });
}

struct Steps : FlashProgress {
    void reset(const QString &title, int length) override {
        steps += title;
        on_step();
        value = 0;
        this->length = length;
    }
    void update(int new_value) override {
        EXPECT_EQ(new_value, ++value);
        EXPECT_LE(new_value, length);
    }
    QStringList steps;
    std::function<void()> on_step = [] {};
    int value = 0, length = 0;
};

} // namespace

TEST(Samba, FlashesEveryChip) {
    for (const char *name : {"SAM3S2B", "SAM3S4C", "SAM4S2B", "SAM4S4C", "SAM4S16C", "SAM4E8C", "SAM4E16E"}) {
        SambaBoard board(FlashChip::find_kind(name));
        board.use([](FlashChip &chip) {
            std::ranges::fill(chip.flash, 0); // the old firmware
            chip.locked.assign(chip.locked.size(), true);
        });
        const QByteArray firmware = firmware_of(10 * 512 + 1);
        EXPECT_EQ(flash(board, firmware), "") << name;

        const QByteArray written = flash_of(board);
        EXPECT_EQ(written, firmware.leftJustified(written.size(), '\xFF')) << name;
        board.use([&](FlashChip &chip) {
            const uint32_t region = uint32_t(chip.flash.size()) / chip.kind.lock_bits;
            for (uint32_t i = 0; i < chip.locked.size(); ++i)
                EXPECT_EQ(chip.locked[i], i * region < uint32_t(firmware.size())) << name << " region " << i;
            EXPECT_EQ(chip.gpnvm, 2) << name;
            EXPECT_EQ(chip.resets, 1) << name;
        });
        EXPECT_EQ(board.port(), "");
    }
}

TEST(Samba, ReportsItsSteps) {
    SambaBoard board(SMALL_CHIP, SambaBoard::Reset::returns);
    Steps progress;
    SAMBA(QString::fromStdString(board.port()), &progress).flash(firmware_of(700), QByteArray(64, 'c'));
    EXPECT_EQ(progress.steps.join("; ").toStdString(),
              "Unlocking flash pages; Erasing flash pages; Writing firmware; Writing IMU calibration; "
              "Locking flash pages; Verifying written firmware; Verifying written IMU calibration; "
              "Setting Boot-from-Flash flag; Triggering Quorb reset");
}

TEST(Samba, ReportsAFailedRestartSeparately) {
    SambaBoard board(SMALL_CHIP);
    Steps progress;
    progress.on_step = [&] {
        if (progress.steps.last() == "Triggering Quorb reset")
            board.unplug();
    };
    SAMBA samba(QString::fromStdString(board.port()), &progress);
    EXPECT_THROW(samba.flash("firmware"), SAMBARebootError);
    EXPECT_TRUE(flash_of(board).startsWith("firmware"));
}

TEST(Samba, WritesTheImuCalibrationToItsFixedPlace) {
    for (const char *name : {"SAM3S4C", "SAM4S4C"}) {
        SambaBoard board(FlashChip::find_kind(name));
        const int size = 262144, place = size - 9228;
        const QByteArray firmware = firmware_of(300), calibration = firmware_of(64);
        EXPECT_EQ(flash(board, firmware, calibration), "");
        QByteArray expected = firmware.leftJustified(size, '\xFF');
        expected.replace(place, 64, calibration);
        EXPECT_EQ(flash_of(board), expected) << name;
        board.use([](FlashChip &chip) { EXPECT_TRUE(chip.locked[place / (size / chip.locked.size())]); });
    }
}

TEST(Samba, ReadsTheUidAndMemory) {
    SambaBoard board(FlashChip::find_kind("SAM4E8C"));
    SAMBA samba(QString::fromStdString(board.port()));
    EXPECT_EQ(samba.read_uid64(), 0x0123456789ABCDEF);
    samba.write_bytes(0x20000100, "#T# data");
    EXPECT_EQ(samba.read_bytes(0x20000101, 7), "T# data");
    EXPECT_EQ(samba.read_word(0x20000100), "#T# ");
    EXPECT_EQ(samba.read_uint32(0x400E0740), 0xA3CC0CE0);
}

TEST(Samba, RejectsInvalidFirmwareBeforeErasing) {
    SambaBoard board(SMALL_CHIP);
    const int size = 512 * 256, calibration_page = 475 * 256;
    const QByteArray calibration(64, 'c');
    EXPECT_EQ(flash(board, ""), "Firmware is empty");
    EXPECT_EQ(flash(board, QByteArray(size + 1, 'x')), "Firmware is too large for this Quorb");
    EXPECT_EQ(flash(board, QByteArray(calibration_page + 1, 'x'), calibration), "Firmware is too large for this Quorb");
    EXPECT_TRUE(board.use([](FlashChip &chip) { return chip.commands.empty(); }));
    EXPECT_EQ(flash(board, QByteArray(calibration_page, 'x'), calibration), "");
    board.plug_in();
    EXPECT_EQ(flash(board, QByteArray(size, 'x')), "");
}

// After every failure, the board is in its bootloader and accepts the firmware at the next attempt.
TEST(Samba, CanRetryAfterEveryFailure) {
    const QByteArray firmware = firmware_of(5000);
    const char *lost = "(Write|Read) error while .*";
    const struct {
        const char *chip;
        FlashChip::Faults faults;
        const char *message;
    } cases[] = {
        {"SAM3S2B", {.loses_power_after = FlashChip::ERASE_ALL}, lost},
        {"SAM3S2B", {.loses_power_after = FlashChip::WRITE_PAGE}, lost},
        {"SAM3S2B", {.never_ready_after = FlashChip::WRITE_PAGE}, "Flash timeout while writing flash pages"},
        {"SAM3S2B", {.broken_lock = true}, "Flash locking error while erasing flash pages"},
        {"SAM3S2B", {.dead_byte = 4999}, "Verification error"},
        {"SAM4S2B", {.gpnvm_errors = 5}, "Flash memory error after setting Boot-from-Flash flag"},
        {"SAM4S2B", {.gpnvm_errors = 4}, ""},
    };
    for (const auto &[chip, faults, message] : cases) {
        SambaBoard board(FlashChip::find_kind(chip));
        board.use([&faults = faults](FlashChip &chip) {
            chip.faults = faults;
            chip.locked[0] = true;
        });
        EXPECT_THAT(flash(board, firmware), testing::MatchesRegex(message));

        board.use([](FlashChip &chip) { chip.faults = {}; });
        board.plug_in();
        EXPECT_EQ(flash(board, firmware), "") << message;
        EXPECT_EQ(flash_of(board).left(5000), firmware) << message;
    }
}

TEST(Samba, ReportsWhyItCannotConnect) {
    const auto connect = [](const std::string &port) {
        return message_of([&] { SAMBA samba(QString::fromStdString(port)); });
    };
    FlashChip::Kind other_chip = FlashChip::find_kind("SAM4E8C");
    other_chip.exid = 0x00120201;
    SambaBoard board(other_chip);
    EXPECT_EQ(connect(board.port()), "Quorb has unknown CHIPID: 0xA3CC0CE0 / 0x00120201");

    EXPECT_EQ(connect("/dev/no_such_port"), "Could not open serial port: No such file or directory");

    QSerialPort other_program(QString::fromStdString(board.port()));
    ASSERT_TRUE(other_program.open(QSerialPort::ReadWrite));
    EXPECT_THAT(connect(board.port()), testing::StartsWith("Could not open serial port: "));
    other_program.close();

    board.use([](FlashChip &chip) { chip.faults.silent = true; });
    EXPECT_EQ(connect(board.port()), "No Quorb in Bootloader found (cause: Read timeout during mode change)");
}

TEST(Samba, ReleasesThePortWhenCancelled) {
    SambaBoard board(SMALL_CHIP);
    board.use([](FlashChip &chip) { chip.faults.silent = true; });
    QObject context;
    std::atomic<bool> waited_to_the_end = false;
    std::stop_source job = run_job(&context, [&] {
        try {
            SAMBA samba(QString::fromStdString(board.port()));
        } catch (const SAMBAException &) {
            waited_to_the_end = true;
        }
    });
    job.request_stop();
    wait_for_jobs();
    EXPECT_FALSE(waited_to_the_end);
}

TEST(ImuCalibrationBlock, HoldsTheUsedValuesOfAllRecords) {
    const QStringList lines{"0: 1/4, 2/5, 3/6",       "1: 7, 8, 9",
                            "2: 10/13, 11/14, 12/15", "3: 16, 17, 18",
                            "4: 19/22, 20/23, 21/24", "5: 25, 26, 27, 28, 29, 30, 31, -2"};
    QByteArray expected;
    for (int i = 1; i <= 31; ++i)
        expected.append(char(i)).append('\0');
    expected.append(char(29)).append('\0'); // one degree above the low temperature
    EXPECT_EQ(pack_imu_calibration("# Factory\n\n" + lines.join('\n')), expected);

    const auto with = [&](int line, const QString &text) {
        QStringList changed = lines;
        changed[line] = text;
        return changed.join('\n');
    };
    for (const QString &text : {QString(), with(0, lines[2]), with(3, ""), lines.join('\n') + "\n1: 1, 2, 3",
                                with(5, "5: 1, 2, 3, 32767, 4, 5, 6, 7"), with(1, "1: 1, x, 3")})
        EXPECT_THROW(pack_imu_calibration(text), std::logic_error) << text.toStdString();
}
