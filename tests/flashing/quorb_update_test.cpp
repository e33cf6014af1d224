#include "flashing/windows/quorb_update.h"

#include <gmock/gmock.h>

#include <QMessageBox>
#include <QtTest>

#include "bindings/uid.h"
#include "core/job.h"
#include "flashing/windows/quorb_page.h"
#include "simulator/samba_board.h"
#include "tests/flashing/maker_address.h"
#include "tests/support/print_qt.h"
#include "tests/support/soon.h"

namespace {

const FirmwareChoice IMU{.url_part = "imu", .display_name = "IMU", .version = {2, 0, 10}};
const std::string CALIBRATION = "0: 1/1, 1/1, 1/1\n1: 0, 0, 0\n2: 1/1, 1/1, 1/1\n3: 0, 0, 0\n4: 1/1, 1/1, 1/1\n"
                                "5: 1, 2, 3, 20, 4, 5, 6, 40";

// A board in its bootloader, and a download server with its firmware.
class QuorbUpdate : public testing::Test {
protected:
    QuorbUpdate() {
        server.put("/firmwares/quorbs/master/quorb_master_firmware_2_4_10.bin", "firmware");
        server.put("/firmwares/quorbs/imu/quorb_imu_firmware_2_0_10.bin", "firmware");
        server.put(calibration, CALIBRATION);
    }

    QString port() { return QString::fromStdString(board.port()); }

    QStringList flash(const FirmwareChoice &choice, QMessageBox::StandardButton answer = QMessageBox::Yes) {
        bool ended = false;
        firmware_save_atmel(tasks, {port(), "", "atmel"}, choice, [&] { ended = true; });
        return take_messages(ended, answer);
    }

    // Answers all message boxes until ended is set. Returns their titles and texts.
    QStringList take_messages(const bool &ended, QMessageBox::StandardButton answer = QMessageBox::Yes) {
        QStringList messages;
        const auto take = [&] {
            for (auto *box : window.findChildren<QMessageBox *>()) {
                messages += box->windowTitle() + ": " + box->text();
                box->button(box->icon() == QMessageBox::Question ? answer : QMessageBox::Ok)->click();
                delete box;
            }
        };
        EXPECT_TRUE(soon([&] {
            take();
            return ended;
        }));
        take();
        return messages;
    }

    QByteArray flash_content(int offset, int size) {
        return board.use([&](FlashChip &chip) {
            return QByteArray(reinterpret_cast<const char *>(chip.flash.data()) + offset, size);
        });
    }

    SambaBoard board{FlashChip::find_kind("SAM3S4C")};
    const QString uid = QString::fromStdString(base58encode(uid64_to_uid32(0x0123456789ABCDEF)));
    const QString question = "IMU Quorb: Restore factory calibration for IMU Quorb [" + uid + "] from 127.0.0.1?";
    const std::string calibration = "/imu_calibration/" + uid.toStdString() + ".txt";
    DownloadServer server;
    const MakerAddress resources{server};
    QWidget window;
    FlashTasks tasks{&window};
};

} // namespace

TEST_F(QuorbUpdate, FlashesPublishedFirmware) {
    EXPECT_EQ(flash({.url_part = "master", .display_name = "Master", .version = {2, 4, 10}}),
              QStringList("Quorb: Successfully flashed Master Quorb firmware 2.4.10.\n"
                          "Successfully restarted Master Quorb!"));
    EXPECT_EQ(flash_content(0, 9), "firmware\xff");
}

TEST_F(QuorbUpdate, RestoresTheFactoryCalibrationOfAnImu) {
    const QString done = "Quorb: Successfully flashed IMU Quorb firmware 2.0.10.\n",
                  restored = "Successfully restored factory calibration.\n",
                  restarted = "Successfully restarted IMU Quorb!";
    const QString calibration_name = "factory calibration for IMU Quorb [" + uid + "]";
    const int place = 262144 - 9228;

    EXPECT_EQ(flash(IMU), QStringList({question, done + restored + restarted}));
    EXPECT_EQ(flash_content(place + 48, 16), QByteArray("\1\0\2\0\3\0\24\0\4\0\5\0\6\0\50\0", 16));
    EXPECT_TRUE(board.use([](FlashChip &chip) { return chip.locked.back(); }));

    board.plug_in();
    EXPECT_EQ(flash(IMU, QMessageBox::No), QStringList({question, done + restarted}));
    EXPECT_EQ(flash_content(place + 48, 2), "\xff\xff");

    board.plug_in();
    server.answer(calibration, {"HTTP/1.1 404 Not Found\r\n\r\n"});
    EXPECT_EQ(flash(IMU),
              QStringList({question, "IMU Quorb: No " + calibration_name + " available", done + restarted}));

    // The user is told about the missing calibration before the firmware is written, and can still cancel.
    board.plug_in();
    bool ended = false;
    firmware_save_atmel(tasks, {port(), "", "atmel"}, IMU, [&] { ended = true; });
    QMessageBox *box = nullptr;
    const auto find_box = [&](QMessageBox::Icon icon) {
        return soon(
            [&] { return (box = window.findChild<QMessageBox *>()) && box->icon() == icon && box->isVisible(); });
    };
    ASSERT_TRUE(find_box(QMessageBox::Question));
    box->button(QMessageBox::Yes)->click();
    ASSERT_TRUE(find_box(QMessageBox::Information));
    window.findChild<ProgressDialog *>()->findChild<QPushButton *>("button_progress")->click();
    EXPECT_TRUE(ended);
    wait_for_jobs();
    EXPECT_EQ(flash_content(0, 9), "firmware\xff");
    EXPECT_EQ(board.use([](FlashChip &chip) { return chip.commands.back(); }), FlashChip::STOP_READING_UID);
    EXPECT_TRUE(soon([&] { return !window.findChild<ProgressDialog *>(); }));

    board.plug_in();
    const size_t commands = board.use([](FlashChip &chip) { return chip.commands.size(); });
    const std::pair<std::string, QString> faults[] = {
        {"HTTP/1.1 500 Broken\r\n\r\n", "download " + calibration_name + ": HTTP Error 500: Broken"},
        {DownloadServer::found(""), "download " + calibration_name},
        {DownloadServer::found("1: \xff"), "decode " + calibration_name + ": The text is not UTF-8 encoded"},
        {DownloadServer::found("1: 1, 2, 3"), "parse " + calibration_name + ": It must have 6 records, not 1"},
    };
    for (const auto &[answer, message] : faults) {
        server.answer(calibration, {answer});
        EXPECT_EQ(flash(IMU), QStringList({question, "IMU Quorb: Could not " + message}));
    }
    // The only commands were those that read the UID.
    EXPECT_EQ(board.use([](FlashChip &chip) { return chip.commands.size(); }), commands + 2 * std::size(faults));
}

TEST_F(QuorbUpdate, FlashesACustomFile) {
    const QString file = resources.write("own.bin", "my firmware");
    EXPECT_EQ(flash({.file = file}),
              QStringList("Quorb: Successfully flashed firmware.\nSuccessfully restarted Quorb!"));
    EXPECT_EQ(flash_content(0, 12), "my firmware\xff");
    EXPECT_THAT(flash({.file = file}).join("").toStdString(),
                testing::StartsWith("Quorb: Could not connect to Quorb: "));

    board.plug_in();
    EXPECT_EQ(flash({.file = resources.write("empty.bin", "")}),
              QStringList("Quorb: Could not flash Quorb: Firmware is empty"));
    EXPECT_EQ(flash({.file = "/nowhere.bin"}), QStringList("Quorb: Could not read firmware file"));
    EXPECT_EQ(flash_content(0, 12), "my firmware\xff");
}

TEST_F(QuorbUpdate, IsStartedOnTheQuorbPage) {
    resources.write("serial_ports.ini", "[Board]\nVendor = 03EB\nProduct = 6124\nPath = " + port().toUtf8());
    const QString file = resources.write("own.bin", "my firmware");
    QuorbPage page(tasks);
    auto *ports = page.findChild<QComboBox *>("combo_serial_port");
    auto *flash = page.findChild<QPushButton *>("button_quorb_flash");
    EXPECT_EQ(ports->currentText(), "Select...");
    page.findChild<QLineEdit *>()->setText(file);
    EXPECT_FALSE(flash->isEnabled());
    ports->setCurrentText(port());

    bool ended = false;
    QObject::connect(&tasks, &FlashTasks::running, &page, [&](bool running) { ended = !running; });
    flash->click();
    EXPECT_EQ(take_messages(ended),
              QStringList("Quorb: Successfully flashed firmware.\nSuccessfully restarted Quorb!"));
    EXPECT_EQ(flash_content(0, 11), "my firmware");
}
