#include <QFileDialog>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QStackedWidget>
#include <QTemporaryDir>

#include "tests/oxa/tab_of_board.h"

namespace {

struct SystemLogs : OxaTab {
    void open_logs() {
        open("tab_importexport");
        page = find<QWidget>("tab_systemlogs");
        combo = page->findChild<QComboBox *>("combo_log");
        refresh = page->findChild<QPushButton *>("button_refresh");
    }

    QString text() const {
        const auto *log = static_cast<QPlainTextEdit *>(page->findChild<QStackedWidget *>()->currentWidget());
        return log->toPlainText();
    }

    QString download() {
        refresh->click();
        EXPECT_TRUE(soon([&] { return refresh->isEnabled(); }));
        return text();
    }

    // Saves the log through the file dialog.
    void save(const QString &path) {
        QTimer::singleShot(0, &bench.tabs, [&] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            dialog->setOption(QFileDialog::DontConfirmOverwrite);
            dialog->selectFile(path);
            static_cast<QDialog *>(dialog)->accept();
        });
        page->findChild<QPushButton *>("button_save")->click();
    }

    QWidget *page = nullptr;
    QComboBox *combo = nullptr;
    QPushButton *refresh = nullptr;
};

} // namespace

TEST_F(SystemLogs, AreShownAsText) {
    using std::string;
    open_logs();
    EXPECT_EQ(text(), "Click \"Refresh\" to download quorbd.log.");
    const struct {
        string log;
        QString shown;
    } CASES[] = {{"", ""},
                 {"a\nb <b>\n", "a\nb <b>\n"},
                 {string("a\n\0\0\0\nb\0c\n\n\0\n\n", 14), "a\n[REBOOT]\nb\n[REBOOT]\nc\n\n[REBOOT]\n\n"},
                 {"caf\xE9\n", "Error: Log file is not UTF-8 encoded"}};
    for (const auto &[log, shown] : CASES) {
        board.write_file("/var/log/quorbd.log", log);
        EXPECT_EQ(download(), shown);
    }
    std::filesystem::remove(board.folder() / "var/log/quorbd.log");
    EXPECT_EQ(download(), "Error: Could not open file object: E_DOES_NOT_EXIST (133)");
}

TEST_F(SystemLogs, AreTruncatedAtTheBeginning) {
    constexpr size_t MAX_LENGTH = 10 << 20;
    std::string log = "\xC3\xA4"; // one character, of which only the second half would be left
    for (int line = 0; log.size() < MAX_LENGTH + 1; ++line)
        log += "line " + std::to_string(line) + '\n';
    log.resize(MAX_LENGTH + 1);
    board.write_file("/var/log/quorbd.log", log);
    open_logs();
    EXPECT_TRUE(download() == QString::fromStdString("[TRUNCATED]\n" + log.substr(2)))
        << text().left(100).toStdString();
}

TEST_F(SystemLogs, AreShownWhereTheDownloadWasStarted) {
    board.write_file("/var/log/quorbd.log", std::string(100'000, 'a'));
    board.set_read_pause(std::chrono::milliseconds(10));
    open_logs();
    refresh->click();
    const auto *progress = page->findChild<QProgressBar *>("progress_download");
    EXPECT_TRUE(bench.wait_for([&] { return progress->maximum() == 100'000; }));
    combo->setCurrentText("syslog");
    EXPECT_FALSE(refresh->isEnabled());
    EXPECT_TRUE(bench.wait_for([&] { return refresh->isEnabled(); }));
    EXPECT_EQ(text(), "Click \"Refresh\" to download syslog.");
    combo->setCurrentText("quorbd.log");
    EXPECT_EQ(text().size(), 100'000);

    refresh->click();
    EXPECT_TRUE(bench.wait_for([&] { return progress->maximum() == 100'000; }));
    page->findChild<QPushButton *>("button_cancel")->click();
    EXPECT_TRUE(refresh->isEnabled() && !progress->isVisible());
    EXPECT_EQ(text(), "");
    page->findChild<QPushButton *>("button_save")->click();
    EXPECT_EQ(bench.take_message(), "quorbd.log has not been downloaded.");
}

TEST_F(SystemLogs, AreSaved) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("log");
    const auto saved = [&] {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "no file";
    };
    board.write_file("/var/log/quorbd.log", "\xC3\xA4\n");
    open_logs();
    save(path); // nothing was downloaded yet
    EXPECT_TRUE(bench.wait_for([&] { return saved() == ""; }));
    download();
    save(path);
    EXPECT_TRUE(bench.wait_for([&] { return saved() == "\xC3\xA4\n"; }));
    save(folder.filePath("missing/log"));
    EXPECT_TRUE(bench.take_message().startsWith("Could not open "));
}

TEST_F(SystemLogs, CanBeSavedThoughTheTabWasRemoved) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("log");
    board.write_file("/var/log/quorbd.log", "what happened");
    open_logs();
    download();
    QTimer::singleShot(0, &bench.tabs, [&] { bench.close("oxa"); });
    save(path);
    EXPECT_TRUE(bench.wait_for([&] { return QFileInfo(path).size() == 13; }));
}

TEST_F(SystemLogs, HavePathsThatDependOnTheImage) {
    const std::pair<std::string, std::string> CASES[] = {{"1.9 (full)", "/var/log/openhab/openhab.log"},
                                                         {"1.10 (full)", "/var/log/openhab2/openhab.log"}};
    for (const auto &[image, path] : CASES) {
        board.write_file("/etc/qn_image_version", image);
        board.write_file(path, image);
        open_logs();
        EXPECT_EQ(combo->count(), 8);
        combo->setCurrentText("openhab.log");
        EXPECT_EQ(download(), QString::fromStdString(image));
        bench.close("oxa");
    }
}
