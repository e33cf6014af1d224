#include "flashing/esptool.h"

#include <QDeadlineTimer>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryFile>
#include <QTextCodec>

#include "core/job.h"

static const QString IMAGE = "[firmware]";

// Erasing a large chip takes so long, and prints nothing meanwhile.
constexpr std::chrono::minutes LONGEST_SILENCE{3};

static QString find_esptool() {
    for (const char *name : {"esptool", "esptool.py"}) {
        if (const QString path = QStandardPaths::findExecutable(name); !path.isEmpty())
            return path;
    }
    // Later versions say in other words that they have erased a chip.
    throw ESPToolError("Not installed", "The program \"esptool\" is missing. To install it, run: "
                                        "pip install \"esptool<5\"");
}

void run_esptool(const QStringList &arguments, const QByteArray &firmware, const PrintHook &print) {
    QTemporaryFile image; // only its owner can read it
    QStringList real_arguments = arguments;
    if (arguments.contains(IMAGE)) {
        if (!image.open() || image.write(firmware) != firmware.size() || !image.flush())
            throw ESPToolError("Temporary file", image.errorString());
        real_arguments.replaceInStrings(IMAGE, image.fileName());
    }

    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("PYTHONUNBUFFERED", "1"); // or its lines would come late, and all together
    process.setProcessEnvironment(environment);
    process.start(find_esptool(), real_arguments, QIODevice::ReadOnly);
    if (!process.waitForStarted())
        throw ESPToolError("Not started", process.errorString());

    QTextDecoder decoder(QTextCodec::codecForName("UTF-8"));
    QDeadlineTimer hangs(LONGEST_SILENCE);
    while (process.waitForReadyRead(100) || process.state() != QProcess::NotRunning) {
        if (const QByteArray output = process.readAll(); !output.isEmpty()) {
            print(decoder.toUnicode(output));
            hangs = QDeadlineTimer(LONGEST_SILENCE);
        }
        // The end of the program waits, or the board would be left without a firmware.
        if (job_token().stop_requested() && hangs.hasExpired()) {
            process.kill();
            process.waitForFinished();
            check_job();
        }
    }
    if (const QByteArray output = process.readAll(); !output.isEmpty())
        print(decoder.toUnicode(output));
    if (process.exitStatus() != QProcess::NormalExit)
        throw ESPToolError("Crashed", process.errorString());
    if (process.exitCode() != 0)
        throw ESPToolError(QString("Exit code %1").arg(process.exitCode()), "The program \"esptool\" has failed");
}

void flash_esp32(const ESPTool &tool, const QString &port, const QByteArray &firmware, const QString &name,
                 const PrintHook &log) {
    QString output;
    const PrintHook print = [&](const QString &text) {
        output += text;
        log(text);
    };
    try {
        if (firmware.isEmpty())
            throw ESPToolError("Firmware", "The file is empty");

        log("===== Erasing flash =====\n\n");
        tool({"--port", port, "erase_flash"}, {}, print);
        if (!output.contains("Chip erase completed successfully"))
            return log("\nERROR: Could not erase flash\n\n===== Failure =====");
        log("\nSuccessfully erased flash\n");

        output.clear();
        log("\n===== Flashing firmware =====\n\n");
        tool({"--port", port, "--baud", "921600", "--before", "default_reset", "--after", "hard_reset", "write_flash",
              "--flash_mode", "dio", "--flash_freq", "40m", "--flash_size", "16MB", "0x1000", IMAGE},
             firmware, print);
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
