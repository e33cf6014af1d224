#include "tests/main_window/window_fixture.h"

#include <QDir>
#include <QStatusBar>
#include <QTemporaryDir>
#include <QTimer>

namespace {

// The tests use neither the settings nor the secrets of the user who runs them.
const QString &settings_directory() {
    static const QTemporaryDir directory;
    static const QString path = directory.path();
    return path;
}

const bool set_up = [] {
    qputenv("XDG_CONFIG_HOME", settings_directory().toUtf8());
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nonexistent");
    return true;
}();

void append_rows(const QAbstractItemModel &model, const QModelIndex &parent, const QString &indentation,
                 QStringList &rows) {
    for (int row = 0; row < model.rowCount(parent); ++row) {
        QStringList cells;
        for (int column = 0; column < model.columnCount(); ++column)
            cells.append(model.index(row, column, parent).data().toString());
        rows.append(indentation + cells.join('|'));
        append_rows(model, model.index(row, 0, parent), indentation + "  ", rows);
    }
}

} // namespace

WindowTest::WindowTest() {
    QDir(settings_directory() + "/Quenlo").removeRecursively();
    // After a test has closed its window, all event loops, even those of dialogs, end at once until the next exec().
    QTimer::singleShot(0, qApp, &QApplication::quit);
    QApplication::exec();
}

void WindowTest::open(const ServerAccess &server) {
    window = std::make_unique<MainWindow>(server);
    window->show();
}

void WindowTest::type(const QString &field, const QString &text) {
    auto *widget = find<QWidget>(field);
    widget->setFocus();
    QTest::keyClick(widget, Qt::Key_A, Qt::ControlModifier);
    QTest::keyClicks(widget, text);
}

void WindowTest::connect_to_simulator(int expected_devices) {
    find<QComboBox>("combo_host")->setEditText("127.0.0.1");
    find<QAbstractButton>("check_use_different_port")->setChecked(true);
    find<QSpinBox>("spin_port")->setValue(simulator.port());
    click("button_connect");
    EXPECT_SOON(text("button_connect") == "Disconnect" && rows().size() == expected_devices);
}

QString WindowTest::status() {
    const auto *label = window->findChild<QLabel *>("label_status_message");
    return label && label->isVisible() ? label->text() : QString();
}

QStringList WindowTest::rows(const QString &tree) {
    QStringList rows;
    append_rows(*find<QTreeView>(tree)->model(), {}, "", rows);
    return rows;
}

QStringList WindowTest::tabs() {
    const auto *tab_widget = window->findChild<QTabWidget *>();
    QStringList names;
    for (int i = 1; i < tab_widget->count(); ++i)
        names.append(tab_widget->tabText(i));
    return names;
}

QString WindowTest::take_message() {
    QMessageBox *box = nullptr;
    EXPECT_SOON((box = window->findChild<QMessageBox *>()) && box->isVisible());
    if (!box)
        return {};
    const QString text = box->text();
    delete box;
    return text;
}
