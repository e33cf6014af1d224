#include "flashing/windows/quorb_update.h"

#include "bindings/uid.h"
#include "core/download.h"
#include "core/imu_calibration_text.h"
#include "core/job.h"
#include "core/utf8.h"
#include "flashing/imu_calibration_block.h"
#include "flashing/samba.h"
#include "flashing/windows/esptool_dialog.h"

namespace {

const QString TITLE = "Quorb", IMU_TITLE = "IMU Quorb";

QByteArray obtain(const FirmwareChoice &choice, FlashTask &task) {
    const FirmwareSource source{"quorbs/%1/quorb_%1_firmware_%2.bin", "%1 Quorb firmware %2"};
    return choice.obtain(task, source, {TITLE, "Could not read firmware file"});
}

QString name_firmware(const FirmwareChoice &choice) {
    if (choice.is_custom())
        return "firmware";
    return choice.display_name + " Quorb firmware " + get_version_string(choice.version);
}

SAMBA connect_to_board(const QString &port, FlashTask &task) try {
    return SAMBA(port, &task);
} catch (const SAMBAException &error) {
    throw TaskFailure(TITLE, QString("Could not connect to Quorb: %1").arg(error.what()));
}

QString read_uid(SAMBA &board) try {
    return QString::fromStdString(base58encode(uid64_to_uid32(board.read_uid64())));
} catch (const SAMBAException &error) {
    throw TaskFailure(IMU_TITLE, QString("Could not read UID of IMU Quorb: %1").arg(error.what()));
}

// Returns the factory calibration of the board. Empty if the user declines it, or the server doesn't have it.
QByteArray get_factory_calibration(SAMBA &board, FlashTask &task) {
    const QString uid = read_uid(board), calibration = "factory calibration for IMU Quorb [" + uid + "]";
    const QUrl url = get_imu_calibration_url(uid);
    if (!task.ask(IMU_TITLE, "Restore " + calibration + " from " + url.host() + "?"))
        return {};

    const auto failure = [&](const QString &action, const QString &error) {
        return TaskFailure(IMU_TITLE, "Could not " + action + " " + calibration + ": " + error);
    };
    task.reset("Downloading factory calibration for IMU Quorb", 0);
    QByteArray file;
    try {
        file = download_small_file(url);
    } catch (const HttpError &error) {
        if (error.status != 404)
            throw failure("download", error.what());
        task.tell(IMU_TITLE, "No " + calibration + " available");
        return {};
    } catch (const std::exception &error) {
        throw failure("download", error.what());
    }
    if (file.isEmpty())
        throw TaskFailure(IMU_TITLE, "Could not download " + calibration);
    const auto text = decode_utf8(file);
    if (!text)
        throw failure("decode", "The text is not UTF-8 encoded");
    try {
        return pack_imu_calibration(*text);
    } catch (const std::logic_error &error) {
        throw failure("parse", error.what());
    }
}

} // namespace

void firmware_save_atmel(FlashTasks &tasks, const SerialPort &port, const FirmwareChoice &choice,
                         const std::function<void()> &on_end) {
    const auto flash = [=](FlashTask &task) -> TaskReport {
        task.reset("Connecting to Quorb", 0);
        SAMBA board = connect_to_board(port.path, task);
        const QByteArray firmware = obtain(choice, task);
        const bool is_imu = choice.display_name == "IMU"; // always false for a custom file
        const QByteArray calibration = is_imu ? get_factory_calibration(board, task) : QByteArray();
        // From version x.0.10 on.
        const bool lock_calibration = choice.version.minor > 0 || choice.version.patch > 9;

        task.begin_writing();
        const QString name = choice.is_custom() ? TITLE : choice.display_name + " Quorb";
        QString restart = "Successfully restarted " + name + "!";
        try {
            board.flash(firmware, calibration, lock_calibration);
        } catch (const SAMBARebootError &) {
            restart = "Manual restart of " + name + " required!";
        } catch (const SAMBAException &error) {
            throw TaskFailure(TITLE, QString("Could not flash Quorb: %1").arg(error.what()));
        }
        const QString restored = calibration.isEmpty() ? "" : "Successfully restored factory calibration.\n";
        return {TITLE, "Successfully flashed " + name_firmware(choice) + ".\n" + restored + restart};
    };
    tasks.run(flash, [on_end](bool) { on_end(); });
}

void firmware_save_esp32(FlashTasks &tasks, const SerialPort &port, const FirmwareChoice &choice) {
    const auto flash = in_gui_thread(&tasks, [&tasks, port, name = name_firmware(choice)](const QByteArray &firmware) {
        (new ESPToolDialog(qobject_cast<QWidget *>(tasks.parent())))->flash(port.path, firmware, name);
    });
    tasks.run([=](FlashTask &task) -> TaskReport {
        flash(obtain(choice, task));
        return {};
    });
}
