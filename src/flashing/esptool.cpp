#include "flashing/esptool.h"

#include <csignal>
#include <stdexcept>

#ifdef Q_OS_UNIX
#include <unistd.h>
#endif

#include <QDeadlineTimer>
#include <QDir>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QTextCodec>

#include "core/file_writing.h"

// Maximum time without output of esptool, which prints nothing while it erases a large chip.
constexpr std::chrono::minutes LONGEST_SILENCE{3};

// The flash has 16 MiB. The bootloader leaves the first 4 KiB free.
constexpr int FIRMWARE_ADDRESS = 0x1000, LARGEST_FIRMWARE = (16 << 20) - FIRMWARE_ADDRESS;

namespace {

// Failure before or while esptool runs. The output of esptool may have more details.
class ESPToolError : public std::runtime_error {
public:
    ESPToolError(const QString &kind, const QString &text) : std::runtime_error(text.toStdString()), kind(kind) {}
    const QString kind;
};

QString find_esptool() {
    // An empty list searches PATH. The folder of pipx is added to PATH only at the next log-in.
    for (const QStringList &folders : {QStringList(), QStringList(QDir::home().filePath(".local/bin"))}) {
        for (const char *name : {"esptool", "esptool.py"}) {
            if (const QString path = QStandardPaths::findExecutable(name, folders); !path.isEmpty())
                return path;
        }
    }
    throw ESPToolError("Not installed", "The program \"esptool\" is missing. To install it, run: pipx install esptool");
}

// Keeps esptool running when this program is ended by Ctrl+C in the terminal or by a log-out, which signal all
// processes. Otherwise, the board would be left without firmware.
class DetachedProcess final : public QProcess {
#ifdef Q_OS_UNIX
    void setupChildProcess() override {
        setsid();
        for (const int signal : {SIGINT, SIGTERM, SIGHUP})
            std::signal(signal, SIG_IGN);
    }
#endif
};

void run_esptool(const QStringList &arguments, const PrintHook &print) {
    DetachedProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("PYTHONUNBUFFERED", "1"); // otherwise its output arrives late and all at once
    process.setProcessEnvironment(environment);
    process.start(find_esptool(), arguments, QIODevice::ReadOnly);
    if (!process.waitForStarted())
        throw ESPToolError("Not started", process.errorString());

    QTextDecoder decoder(QTextCodec::codecForName("UTF-8"));
    QDeadlineTimer hangs(LONGEST_SILENCE);
    while (process.waitForReadyRead(100) || process.state() != QProcess::NotRunning) {
        if (const QByteArray output = process.readAll(); !output.isEmpty()) {
            print(decoder.toUnicode(output));
            hangs = QDeadlineTimer(LONGEST_SILENCE);
        }
        if (hangs.hasExpired()) {
            process.kill();
            process.waitForFinished();
            throw ESPToolError("Time-out", "The program \"esptool\" has stopped working");
        }
    }
    if (const QByteArray output = process.readAll(); !output.isEmpty())
        print(decoder.toUnicode(output));
    if (process.exitStatus() != QProcess::NormalExit)
        throw ESPToolError("Crashed", process.errorString());
    if (process.exitCode() != 0)
        throw ESPToolError(QString("Exit code %1").arg(process.exitCode()), "The program \"esptool\" has failed");
}

} // namespace

void flash_esp32(const QString &port, const QByteArray &firmware, const QString &name, const PrintHook &log) {
    QString output;
    const PrintHook print = [&](const QString &text) {
        output += text;
        log(text);
    };
    try {
        if (firmware.isEmpty())
            throw ESPToolError("Firmware", "The file is empty");
        if (firmware.size() > LARGEST_FIRMWARE)
            throw ESPToolError("Firmware", "The file is larger than the flash memory");
        const QTemporaryDir folder; // only its owner can read it
        if (!folder.isValid())
            throw ESPToolError("Temporary folder", folder.errorString());
        const QString image = folder.filePath("firmware.bin");
        if (const auto error = replace_file(image, firmware))
            throw ESPToolError("Temporary file", *error);

        log("===== Erasing flash =====\n\n");
        run_esptool({"--port", port, "erase_flash"}, print);
        // Version 5 prints the second text.
        if (!output.contains("Chip erase completed successfully") &&
            !output.contains("Flash memory erased successfully"))
            return log("\nERROR: Could not erase flash\n\n===== Failure =====");
        log("\nSuccessfully erased flash\n");

        output.clear();
        log("\n===== Flashing firmware =====\n\n");
        run_esptool({"--port", port, "--baud", "921600", "--before", "default_reset", "--after", "hard_reset",
                     "write_flash", "--flash_mode", "dio", "--flash_freq", "40m", "--flash_size", "16MB",
                     QString("0x%1").arg(FIRMWARE_ADDRESS, 0, 16), image},
                    print);
        if (!output.contains("Hash of data verified."))
            return log("\nERROR: Could not flash " + name + "\n\n===== Failure =====\n");
        log("\nSuccessfully flashed " + name + "\n");
        log("\n===== Success =====\n");
        log("\nIMPORTANT: Please wait up to 60 seconds until the blue Status LED is blinking before disconnecting the "
            "USB cable");
    } catch (const ESPToolError &error) {
        log(QString("\nERROR: [%1] %2\n\n===== Failure =====").arg(error.kind, error.what()));
    }
}
