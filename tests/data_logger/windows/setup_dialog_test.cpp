#include <gmock/gmock.h>

#include <QtTest>

#include "bindings/quorblet_ambient_light.h"
#include "core/job.h"
#include "data_logger/config.h"
#include "data_logger/event_logger.h"
#include "data_logger/windows/interval_widget.h"
#include "data_logger/windows/logged_devices.h"
#include "data_logger/windows/sample_table.h"
#include "data_logger/windows/sample_view.h"
#include "data_logger/windows/setup_dialog.h"
#include "simulator/simulator.h"
#include "tests/bindings/scripted_peer.h"
#include "tests/support/soon.h"
#include "widgets/wheel_filter.h"

using testing::ElementsAre;

namespace {

template <class W> W *find(const QWidget &window, const QString &name) {
    if (W *widget = window.findChild<W *>(name))
        return widget;
    throw std::invalid_argument("no " + name.toStdString());
}

void click(const QWidget &window, const QString &name) {
    find<QPushButton>(window, name)->click();
}

bool wait_for(const std::function<bool()> &condition) {
    return soon(condition);
}

HostInfo local(int port, const QString &secret = {}) {
    return {"127.0.0.1", port, !secret.isNull(), secret, false};
}

json light_entry(const std::string &uid) {
    json entry = create_device_entry(device_specs().at("Ambient Light Quorblet"), uid);
    entry["values"]["Illuminance"]["interval"] = 0.02;
    return entry;
}

QStringList texts(const QTreeWidgetItem *item) {
    QStringList texts;
    for (int i = 0; i < item->childCount(); ++i)
        texts += item->child(i)->text(0);
    return texts;
}

} // namespace

TEST(IntervalWidget, ShowsWhatItStores) {
    const std::pair<double, std::string> cases[] = {
        {0, "0"}, {2, "2"}, {1.5, "1.5"}, {0.0004, "0.001"}, {1.9996, "2"}, {3e6, "3000000"}, {1e12, "2147483647"},
    };
    for (const auto &[seconds, stored] : cases)
        EXPECT_EQ(IntervalWidget(seconds).interval().dump(), stored) << seconds;
}

TEST(IntervalWidget, TypingAfterAClickReplacesOff) {
    IntervalWidget widget(0);
    widget.show();
    auto *text = widget.findChild<QLineEdit *>();
    QTest::mouseClick(text, Qt::LeftButton, {}, {3, text->height() / 2});
    QTest::keyClicks(text, "12");
    EXPECT_EQ(widget.interval(), 12);
}

TEST(SampleTable, KeepsTheLatestSamplesAndCountsAll) {
    SampleTable table;
    const auto add = [&](int count) { table.add(std::vector<CSVData>(size_t(count), {"", "", "", "", "21", ""})); };
    const auto first_row = [&] { return table.headerData(0, Qt::Vertical, Qt::DisplayRole).toInt(); };
    add(1000);
    EXPECT_EQ(first_row(), 1);
    add(1);
    EXPECT_EQ(first_row(), 2);
    add(2500); // more than the table holds
    EXPECT_EQ(table.rowCount(), 1000);
    EXPECT_EQ(first_row(), 2502);
    table.clear();
    add(1);
    EXPECT_EQ(first_row(), 1);
}

// Raw values may be arbitrary text from a serial line.
TEST(SampleTable, ToolTipsShowTextAsItIs) {
    SampleTable table;
    const std::string raw = "<img src=\"file:///dev/ptmx\"> & more";
    table.add({{"", "", "", "", raw, ""}});
    const QModelIndex cell = table.index(0, 4);
    EXPECT_EQ(cell.data().toString().toStdString(), raw);
    QTextDocument tool_tip;
    tool_tip.setHtml(cell.data(Qt::ToolTipRole).toString());
    EXPECT_EQ(tool_tip.toPlainText().toStdString(), raw);
}

TEST(SampleTable, KeepsOnlyTheBeginningOfLongTexts) {
    SampleTable table;
    std::string raw = "x";
    for (int i = 0; i < 100'000; ++i)
        raw += "ä";
    table.add({{"", "", "", "", raw, ""}});
    const QString shown = table.index(0, 4).data().toString();
    EXPECT_LT(shown.size(), 3000);
    EXPECT_TRUE(shown.endsWith("ä…"));
}

TEST(SampleView, MakesRoomForSamplesAndCopiesTheSelection) {
    SampleTable samples;
    SampleView view(&samples);
    QFont large = view.font();
    large.setPointSize(2 * large.pointSize());
    view.setFont(large);
    const CSVData sample{
        "31.12.2026 23:59:59,999", "Ambient Light Quorblet", "Hx3vWz", "Illuminance", "123456", "lx/100"};
    samples.add({sample, sample});
    for (int column = 0; column < 6; ++column)
        EXPECT_GE(view.columnWidth(column), view.sizeHintForIndex(samples.index(0, column)).width()) << column;
    const int width = view.columnWidth(4);
    samples.add({{"", "", "", "", "ERROR[Ambient Light Quorblet-Illuminance]: Not connected (-8)", ""}});
    EXPECT_EQ(view.columnWidth(4), width);

    view.setSelectionMode(QAbstractItemView::MultiSelection);
    for (const auto &[row, column] : {std::pair(1, 4), {0, 4}, {0, 2}})
        view.selectionModel()->select(samples.index(row, column), QItemSelectionModel::Select);
    view.show();
    view.activateWindow();
    view.setFocus();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&view));
    QTest::keyClick(&view, Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "Hx3vWz\t123456\n123456");
}

TEST(SetupDialog, ShowsTheBeginningOfLongMessages) {
    SetupDialog dialog(nullptr, {local(4223)});
    dialog.show();
    auto *text = find<QTextEdit>(dialog, "text_debug");
    EventLogger::info(std::string(500, 'x'));
    ASSERT_TRUE(wait_for([&] { return text->toPlainText().contains("xxx"); }));
    find<QTabWidget>(dialog, "tab_widget")->setCurrentIndex(3);
    QCoreApplication::processEvents();
    EXPECT_GT(text->horizontalScrollBar()->maximum(), 0);
    EXPECT_EQ(text->horizontalScrollBar()->value(), 0);
}

TEST(SetupDialog, FitsOnASmallScreenWithAllItsFields) {
    SetupDialog dialog(nullptr, {local(4223)});
    for (auto *check : dialog.findChildren<QCheckBox *>())
        check->setChecked(true);
    dialog.show();
    QCoreApplication::processEvents();
    EXPECT_LT(dialog.minimumSizeHint().height(), 400);
}

TEST(SetupDialog, DoesNotCompleteTypedHosts) {
    SetupDialog dialog(nullptr, {{"127.0.0.12"}, {"localhost"}});
    auto *host = find<QComboBox>(dialog, "combo_host");
    dialog.show();
    dialog.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&dialog));
    host->setFocus();
    host->lineEdit()->clear();
    QTest::keyClicks(host->lineEdit(), "127.0.0.1");
    EXPECT_EQ(dialog.host().name, "127.0.0.1");
}

TEST(SetupDialog, IgnoresBlanksAroundTheHost) {
    SetupDialog dialog(nullptr, {{"one", 1, false, "", false}, {"two", 2, true, "secret", false}});
    auto *host = find<QComboBox>(dialog, "combo_host");
    for (const char *text : {" two", "two "}) {
        host->setCurrentIndex(0);
        host->lineEdit()->selectAll();
        host->lineEdit()->insert(text); // like pasting
        QTest::keyClick(host->lineEdit(), Qt::Key_Return);
        EXPECT_EQ(dialog.create_config()["hosts"]["default"],
                  json({{"name", "two"}, {"port", 2}, {"secret", "secret"}}));
    }

    json config = dialog.create_config();
    config["hosts"]["default"] = {{"name", "two "}, {"port", 3}, {"secret", nullptr}};
    dialog.set_config(config);
    QTest::keyClick(host->lineEdit(), Qt::Key_Return);
    EXPECT_EQ(dialog.create_config()["hosts"]["default"], json({{"name", "two"}, {"port", 3}, {"secret", nullptr}}));

    host->lineEdit()->home(false);
    QTest::keyClicks(host->lineEdit(), " not ");
    EXPECT_EQ(host->currentText(), "not two");
}

TEST(SetupDialog, ReturnsTheConfigurationThatWasLoaded) {
    SetupDialog dialog(nullptr, {local(4223)});
    json config = dialog.create_config();
    config["hosts"]["default"] = {{"name", "bench"}, {"port", 4280}, {"secret", "über \"geheim\""}};
    config["data"]["time_format"] = "strftime";
    config["data"]["time_format_strftime"] = "%H <b>%M";
    config["data"]["csv"] = {{"enabled", true}, {"file_name", "/tmp/a b.csv"}};
    config["debug"]["log"] = {{"enabled", true}, {"file_name", "/tmp/log"}, {"level", "error"}};
    for (const auto &[name, kind] : device_specs())
        config["devices"].push_back(create_device_entry(kind, ""));
    for (const char *uid : {"abc", "abc", "abd"}) // the second "abc" is a duplicate
        config["devices"].push_back(light_entry(uid));
    dialog.set_config(config);

    config["devices"].erase(config["devices"].size() - 2);
    for (json &device : config["devices"]) {
        if (device["options"].empty())
            device.erase("options");
    }
    EXPECT_EQ(dialog.create_config(), config) << json::diff(dialog.create_config(), config).dump(2);
}

TEST(SetupDialog, KeepsThePortAndSecretOfEachHost) {
    SetupDialog dialog(nullptr, {{"one", 1, false, "", false}, {"two", 2, true, "secret", false}});
    auto *host = find<QComboBox>(dialog, "combo_host");
    const auto secret_of = [&](const char *name) {
        host->setCurrentText(name);
        host->setCurrentIndex(host->findText(name));
        return dialog.create_config()["hosts"]["default"];
    };
    find<QSpinBox>(dialog, "spin_port")->setValue(11);
    EXPECT_EQ(secret_of("two"), json({{"name", "two"}, {"port", 2}, {"secret", "secret"}}));
    EXPECT_EQ(secret_of("one"), json({{"name", "one"}, {"port", 11}, {"secret", nullptr}}));
}

TEST(SetupDialog, IgnoresTheWheelAndEnterInFields) {
    const WheelFilter filter(qApp); // as in the program
    SetupDialog dialog(nullptr, {local(4223)});
    for (const auto *button : dialog.findChildren<QPushButton *>())
        EXPECT_FALSE(button->autoDefault()) << "Enter in a field presses " << button->text().toStdString();

    LoggedDevices &list = *dialog.devices();
    list.add_device(light_entry("abc"));
    const json devices = list.devices();
    for (QWidget *editor : list.viewport()->findChildren<QWidget *>()) {
        QWheelEvent down({}, {}, {}, {0, -120}, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(editor, &down);
    }
    EXPECT_EQ(list.devices(), devices);
}

TEST(SetupDialog, LogsUntilItIsStopped) {
    Simulator simulator;
    simulator.plug<QuorbletAmbientLight>("abc").set("get_illuminance", 2150);
    SetupDialog dialog(nullptr, {local(simulator.port())});
    dialog.devices()->add_device(light_entry("abc"));
    auto *table = find<QTableView>(dialog, "table_data");
    auto *tabs = find<QTabWidget>(dialog, "tab_widget");

    click(dialog, "button_start_logging");
    ASSERT_TRUE(dialog.is_logging());
    EXPECT_EQ(tabs->currentIndex(), 0) << "the window doesn't wait for the connection";
    click(dialog, "button_start_logging"); // too early to count as "stop"
    ASSERT_TRUE(wait_for([&] { return tabs->currentIndex() == 2; }));
    EXPECT_FALSE(tabs->isTabEnabled(0));
    ASSERT_TRUE(wait_for([&] { return table->model()->rowCount() > 3; }));
    QStringList row;
    for (int column = 1; column < 6; ++column)
        row += table->model()->index(0, column).data().toString();
    EXPECT_THAT(row, ElementsAre("Ambient Light Quorblet", "abc", "Illuminance", "2150", "lx/10"));

    auto *button = find<QPushButton>(dialog, "button_start_logging");
    QTest::mouseDClick(button, Qt::LeftButton); // only the second half of a double click
    QTest::mouseRelease(button, Qt::LeftButton);
    EXPECT_NE(dialog.cursor().shape(), Qt::BusyCursor) << "it doesn't count as \"stop\" either";
    click(dialog, "button_start_logging");
    EXPECT_TRUE(wait_for([&] { return !dialog.is_logging(); }));
    EXPECT_TRUE(tabs->isTabEnabled(0));
    EXPECT_TRUE(find<QPushButton>(dialog, "button_add_device")->isEnabled());
}

TEST(SetupDialog, EndsARunThatWasStillStartingWhenDestroyed) {
    Simulator simulator;
    SimulatedDevice &light = simulator.plug<QuorbletAmbientLight>("abc");
    {
        SetupDialog dialog(nullptr, {local(simulator.port())});
        dialog.devices()->add_device(light_entry("abc"));
        click(dialog, "button_start_logging");
    }
    wait_for_jobs();
    const size_t asked = light.requests().size();
    QTest::qWait(100);
    EXPECT_EQ(light.requests().size(), asked);
}

TEST(SetupDialog, ShowsWhyItCannotStart) {
    Simulator simulator;
    const int port = simulator.port();
    simulator.refuse_connections(true);
    SetupDialog dialog(nullptr, {local(port)});
    click(dialog, "button_start_logging");
    EXPECT_TRUE(wait_for([&] { return !dialog.is_logging(); }));
    auto *tabs = find<QTabWidget>(dialog, "tab_widget");
    EXPECT_TRUE(wait_for([&] { return !tabs->tabIcon(3).isNull(); })) << "the Debug tab is marked";
    tabs->setCurrentIndex(3);
    EXPECT_TRUE(tabs->tabIcon(3).isNull());
}

TEST(DeviceDialog, ListsAndAddsConnectedDevices) {
    Simulator simulator;
    simulator.set_secret("secret");
    simulator.plug<QuorbletAmbientLight>("abd");
    simulator.plug<QuorbletAmbientLight>("abc");
    SetupDialog dialog(nullptr, {local(simulator.port(), "secret"), local(1), local(simulator.port(), "wrong")});
    click(dialog, "button_add_device");
    auto *list = find<QTreeWidget>(dialog, "tree_available_devices");
    QTreeWidgetItem *available = list->topLevelItem(0);
    ASSERT_TRUE(wait_for([&] { return available->childCount() == 2; })) << available->text(0).toStdString();
    EXPECT_THAT(texts(available), ElementsAre("Ambient Light Quorblet [abc]", "Ambient Light Quorblet [abd]"));

    simulator.unplug("abc");
    ASSERT_TRUE(wait_for([&] { return available->childCount() == 1; }));
    emit list->itemActivated(available->child(0), 0);
    emit list->itemActivated(available, 0); // not a device
    const json devices = dialog.create_config()["devices"];
    ASSERT_EQ(devices.size(), 1);
    EXPECT_EQ(devices[0]["name"], "Ambient Light Quorblet");
    EXPECT_EQ(devices[0]["uid"], "abd");

    auto *host = find<QComboBox>(dialog, "combo_host");
    host->setCurrentIndex(1);
    click(dialog, "button_add_device");
    EXPECT_TRUE(wait_for([&] { return available->text(0) == "Could not connect to 127.0.0.1:1"; }));
    host->setCurrentIndex(2);
    click(dialog, "button_add_device");
    EXPECT_TRUE(wait_for([&] { return available->text(0) == "Could not authenticate"; }));
}

TEST(DeviceDialog, NeedsNoSecret) {
    Simulator simulator;
    simulator.plug<QuorbletAmbientLight>("abc");
    SetupDialog dialog(nullptr, {local(simulator.port())});
    click(dialog, "button_add_device");
    QTreeWidgetItem *available = find<QTreeWidget>(dialog, "tree_available_devices")->topLevelItem(0);
    EXPECT_TRUE(wait_for([&] { return available->childCount() == 1; })) << available->text(0).toStdString();
}

TEST(DeviceDialog, DoesNotBlockTheWindowsWhileTheDaemonIsSilent) {
    Simulator simulator;
    simulator.set_secret("secret");
    simulator.plug<QuorbletAmbientLight>("abc");
    simulator.set_manners({.stop_reading = true});
    SetupDialog dialog(nullptr, {local(simulator.port(), "secret")});
    click(dialog, "button_add_device");
    QTreeWidgetItem *available = find<QTreeWidget>(dialog, "tree_available_devices")->topLevelItem(0);
    ASSERT_TRUE(wait_for([&] { return available->text(0).startsWith("No devices available at "); }));
    simulator.set_manners({}); // too late if the window waited for the answer
    EXPECT_TRUE(wait_for([&] { return available->childCount() == 1; })) << available->text(0).toStdString();
}

TEST(DeviceDialog, CancelsItsConnectionAttemptAtAnyMoment) {
    const ScriptedPeer peer(0, 0);
    QElapsedTimer timer;
    timer.start();
    for (int i = 0; i < 100; ++i)
        click(SetupDialog(nullptr, {local(peer.port())}), "button_add_device");
    wait_for_jobs();
    EXPECT_LT(timer.elapsed(), 5000) << "time limit of an attempt";
}
