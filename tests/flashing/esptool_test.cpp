#include "flashing/windows/esptool_dialog.h"

#include <gtest/gtest.h>

#include <QFile>
#include <QTemporaryDir>
#include <QtTest>

#include "core/job.h"
#include "flashing/windows/quorb_update.h"
#include "tests/support/file_size_limit.h"
#include "tests/support/print_qt.h"
#include "tests/support/soon.h"

namespace {

const QString ERASED = "echo Flash memory erased successfully in 2.7 seconds.",
              VERIFIED = "echo Hash of data verified.";

// Puts a fake esptool into PATH: a script that records its arguments and the image, then does what the test says.
class EspTool : public testing::Test {
protected:
    EspTool() {
        set_variable("PATH", folder_.path().toUtf8() + ":" + qgetenv("PATH"));
        set_variable("HOME", folder_.path().toUtf8());
    }
    ~EspTool() override {
        for (const auto &[name, value] : variables_)
            value.isNull() ? qunsetenv(name.data()) : qputenv(name.data(), value);
    }

    void set_variable(const char *name, const QByteArray &value) {
        variables_.emplace(name, qgetenv(name)); // keeps the original value
        qputenv(name, value);
    }

    void install(const QString &on_erase, const QString &on_write) {
        write("esptool",
              QString("#!/bin/sh\ncd %1\necho \"$@\" >> arguments\n"
                      "case \"$*\" in\n*erase_flash) %2;;\n"
                      "*) for image; do :; done; cp \"$image\" image; stat -c %a \"${image%/*}\" > mode\n%3;;\nesac\n")
                  .arg(folder_.path(), on_erase, on_write)
                  .toUtf8());
        QFile::setPermissions(folder_.filePath("esptool"), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }

    QString path(const QString &name) const { return folder_.filePath(name); }

    QString flash(const QByteArray &firmware = "firmware") {
        QString log;
        flash_esp32("/dev/ttyUSB0", firmware, "ESP32 Quorb firmware 2.0.1", [&](const QString &text) { log += text; });
        return log;
    }

    void write(const QString &name, const QByteArray &content) {
        QFile file(path(name));
        file.open(QFile::WriteOnly | QFile::Truncate);
        file.write(content);
    }

    QByteArray read(const QString &name) {
        QFile file(path(name));
        file.open(QFile::ReadOnly);
        return file.readAll();
    }

private:
    std::map<QByteArray, QByteArray> variables_; // original values
    const QTemporaryDir folder_;
};

} // namespace

TEST_F(EspTool, ErasesTheChipAndWritesTheImage) {
    install(ERASED, "echo; printf Writing; printf ' at 0x1000...'; echo; " + VERIFIED + "; echo Done >&2");
    const QByteArray firmware("\0\r\n\xff#T", 6);
    EXPECT_EQ(flash(firmware), "===== Erasing flash =====\n\n"
                               "Flash memory erased successfully in 2.7 seconds.\n"
                               "\nSuccessfully erased flash\n"
                               "\n===== Flashing firmware =====\n\n"
                               "\nWriting at 0x1000...\nHash of data verified.\nDone\n"
                               "\nSuccessfully flashed ESP32 Quorb firmware 2.0.1\n"
                               "\n===== Success =====\n"
                               "\nIMPORTANT: Please wait up to 60 seconds until the blue Status LED is blinking before "
                               "disconnecting the USB cable");
    EXPECT_EQ(read("image"), firmware);
    EXPECT_EQ(read("mode"), "700\n"); // permissions of its folder
    const QStringList calls = QString::fromUtf8(read("arguments")).split('\n');
    EXPECT_EQ(calls[0], "--port /dev/ttyUSB0 erase_flash");
    EXPECT_EQ(calls[1].section(' ', 0, -2),
              "--port /dev/ttyUSB0 --baud 921600 --before default_reset --after hard_reset "
              "write_flash --flash_mode dio --flash_freq 40m --flash_size 16MB 0x1000");
    EXPECT_FALSE(QFile::exists(calls[1].section(' ', -1)));
}

TEST_F(EspTool, AcceptsTheOutputOfOlderVersions) {
    install("echo Chip erase completed successfully in 3.0s", VERIFIED);
    EXPECT_TRUE(flash().contains("===== Success ====="));
}

TEST_F(EspTool, FailsUnlessEsptoolReportsSuccess) {
    const struct {
        QString erase, write, end;
        int calls;
    } cases[] = {
        {"echo Erased", VERIFIED, "Erased\n\nERROR: Could not erase flash\n\n===== Failure =====", 1},
        {ERASED + "; exit 2", VERIFIED,
         "\nERROR: [Exit code 2] The program \"esptool\" has failed\n\n===== Failure =====", 1},
        {ERASED, "echo Hash", "Hash\n\nERROR: Could not flash ESP32 Quorb firmware 2.0.1\n\n===== Failure =====\n", 2},
        {ERASED, VERIFIED + "; kill -9 $$", "\nERROR: [Crashed] Process crashed\n\n===== Failure =====", 2},
    };
    int calls = 0;
    for (const auto &[erase, write, end, count] : cases) {
        install(erase, write);
        const QString log = flash();
        EXPECT_TRUE(log.endsWith(end)) << log.toStdString();
        EXPECT_EQ(read("arguments").count('\n'), calls += count);
    }
}

TEST_F(EspTool, ChecksTheFirmwareBeforeErasing) {
    install(ERASED, VERIFIED);
    EXPECT_EQ(flash(""), "\nERROR: [Firmware] The file is empty\n\n===== Failure =====");
    EXPECT_EQ(flash(QByteArray((16 << 20) - 0x1000 + 1, 'x')),
              "\nERROR: [Firmware] The file is larger than the flash memory\n\n===== Failure =====");
    {
        const FileSizeLimit full_disk(1000);
        EXPECT_EQ(flash(QByteArray(2000, 'x')), "\nERROR: [Temporary file] File too large\n\n===== Failure =====");
    }
    EXPECT_FALSE(QFile::exists(path("arguments")));
}

// Ctrl+C in a terminal and a log-out send signals to the flasher, too.
TEST_F(EspTool, IgnoresSignalsThatEndTheViewer) {
    const QString ask = "for signal in INT TERM HUP; do kill -$signal $$; done; ";
    install(ask + ERASED, "echo $$ > process; cut -d ' ' -f 6 /proc/$$/stat > session; " + ask + VERIFIED);
    EXPECT_TRUE(flash().contains("===== Success ====="));
    EXPECT_EQ(read("session"), read("process"));
}

TEST_F(EspTool, TellsHowToInstallItAndFindsItThen) {
    set_variable("PATH", "/nowhere");
    EXPECT_TRUE(
        flash().contains("ERROR: [Not installed] The program \"esptool\" is missing. To install it, run: pipx"));
    install(ERASED, VERIFIED);
    QDir(path("")).mkpath(".local/bin");
    QFile::rename(path("esptool"), path(".local/bin/esptool"));
    EXPECT_TRUE(flash().contains("===== Success ====="));
}

TEST_F(EspTool, TellsWhyThereIsNoTemporaryFolder) {
    install(ERASED, VERIFIED);
    set_variable("TMPDIR", "/dev/null");
    EXPECT_EQ(flash(), "\nERROR: [Temporary folder] Not a directory\n\n===== Failure =====");
}

TEST_F(EspTool, ShowsItsOutputInAWindowThatStaysUntilTheEnd) {
    install("echo Erasing; while [ ! -e go_on ]; do sleep 0.01; done; " + ERASED, VERIFIED);
    const QPointer<ESPToolDialog> dialog = new ESPToolDialog(nullptr);
    dialog->flash("/dev/ttyUSB0", "firmware", "firmware");
    auto *text = dialog->findChild<QPlainTextEdit *>();
    auto *close = dialog->findChild<QPushButton *>("button_close");
    ASSERT_TRUE(soon([&] { return text->toPlainText().endsWith("Erasing\n"); }));
    EXPECT_FALSE(close->isEnabled());
    dialog->close();
    EXPECT_TRUE(dialog->isVisible());

    write("go_on", "");
    ASSERT_TRUE(soon([&] { return close->isEnabled(); }));
    EXPECT_TRUE(text->toPlainText().contains("Successfully flashed firmware\n\n===== Success ====="));
    close->click();
    EXPECT_TRUE(soon([&] { return !dialog; }));
}

TEST_F(EspTool, FlashesTheChosenFile) {
    install(ERASED, VERIFIED);
    write("own.bin", "my firmware");
    QWidget window;
    FlashTasks tasks(&window);
    firmware_save_esp32(tasks, {"/dev/ttyUSB0", "", "esp32"}, {.file = path("own.bin")});
    ASSERT_TRUE(soon([&] {
        const auto *log = window.findChild<ESPToolDialog *>();
        return log && log->findChild<QPushButton *>("button_close")->isEnabled();
    }));
    EXPECT_EQ(read("image"), "my firmware");
    EXPECT_TRUE(soon([&] { return !window.findChild<ProgressDialog *>(); }));
}

TEST_F(EspTool, FinishesFlashingBeforeTheProgramEnds) {
    install("echo Erasing; sleep 0.5; " + ERASED, VERIFIED);
    ESPToolDialog dialog(nullptr);
    dialog.flash("/dev/ttyUSB0", "firmware", "firmware");
    ASSERT_TRUE(soon([&] { return dialog.findChild<QPlainTextEdit *>()->toPlainText().endsWith("Erasing\n"); }));
    wait_for_jobs();
    EXPECT_EQ(read("image"), "firmware");
}
