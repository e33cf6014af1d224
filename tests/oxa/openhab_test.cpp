#include "tests/oxa/settings_fixture.h"

#include <QComboBox>
#include <QInputDialog>
#include <QPlainTextEdit>
#include <QPushButton>

namespace {

struct OpenHAB : Settings {
    OpenHAB() {
        board.write_file("/etc/openhab2/items/home.items", "Switch\u00a0Lamp\r\n");
        board.write_file("/etc/openhab2/rules/home.rules", "\xff");
    }

    void open_page() {
        page = open_settings("tab_openhab", "openhab");
        files = page->findChild<QComboBox *>("combo_config");
        wait_until_idle();
    }
    void wait_until_idle() {
        EXPECT_TRUE(bench.wait_for([&] { return page->findChild<QWidget *>("button_refresh")->isEnabled(); }));
    }
    QPlainTextEdit *choose(const QString &name) {
        files->setCurrentIndex(files->findData(name));
        return qobject_cast<QPlainTextEdit *>(page->findChild<QStackedWidget *>("stacked_container")->currentWidget());
    }
    void click(const QString &button) { page->findChild<QPushButton *>(button)->click(); }

    QWidget *page = nullptr;
    QComboBox *files = nullptr;
};

} // namespace

TEST_F(OpenHAB, EditsFilesAndKeepsUnsavedChanges) {
    open_page();
    QStringList names;
    for (int i = 0; i < files->count(); ++i)
        names += files->itemText(i);
    EXPECT_EQ(names, (QStringList{"quenlo.cfg", "org.ops4j.pax.logging.cfg", "", "home.items", "home.rules"}));
    EXPECT_EQ(page->findChild<QPlainTextEdit *>("edit_errors")->toPlainText(),
              "Error: Config file home.rules is not UTF-8 encoded");
    EXPECT_TRUE(choose("home.rules")->isReadOnly()) << "what was never read is never written";

    QPlainTextEdit *edit = choose("home.items");
    EXPECT_EQ(edit->toPlainText(), "Switch Lamp\n");
    EXPECT_EQ(files->currentText(), "home.items");
    edit->appendPlainText("Switch Door\n");
    EXPECT_EQ(files->currentText(), "home.items (modified)");
    click("button_refresh");
    wait_until_idle();
    EXPECT_EQ(choose("home.items")->toPlainText(), "Switch Lamp\n\nSwitch Door\n")
        << "a refresh keeps what is being written";

    click("button_apply");
    wait_until_idle();
    EXPECT_EQ(files->currentText(), "home.items");
    EXPECT_EQ(board.read_file("/etc/openhab2/items/home.items"), "Switch\u00a0Lamp\n\nSwitch Door\n");
}

TEST_F(OpenHAB, RefusesInvalidNamesForNewFiles) {
    open_page();
    const auto create = [&](const QString &name) {
        click("button_new");
        auto *dialog = page->findChild<QInputDialog *>();
        dialog->setTextValue(name);
        dialog->accept();
        delete dialog;
    };
    for (const char *name : {"..", "a/b.items", "home.txt", ".rules", "home.items"}) {
        create(name);
        EXPECT_TRUE(
            bench.take_message().contains(name == QString("home.items") ? "already exists" : "config file name"))
            << name;
        wait_until_idle();
    }
    bench.ipcon.set_timeout(0.5);
    const std::string path = "/etc/openhab2/sitemaps/garden.sitemap";
    board.fail("open_file", {.no_answer = true, .about = path});
    create("garden.sitemap");
    EXPECT_TRUE(bench.wait_for([&] { return files->currentText() == "garden.sitemap"; }));
    EXPECT_EQ(board.read_file(path), "");
}
