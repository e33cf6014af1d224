#include <QProgressBar>
#include <QSpinBox>
#include <QTreeView>

#include "tests/oxa/tab_of_board.h"

namespace {

struct Overview : OxaTab {
    struct Traffic {
        qint64 sent, received;
    };

    void set_overview(const std::map<std::string, Traffic> &interfaces) {
        json overview = {
            {"uptime", "90061"},
            {"cpu_used", 3.0},
            {"mem_used", 128 << 20},
            {"mem_total", 512 << 20},
            {"disk_used", 900'000'000},
            {"disk_total", 4'000'000'000},
            {"ifaces", json::object()},
            {"processes",
             {{{"cmd", "/usr/bin/a && b"}, {"name", "a"}, {"pid", 1}, {"user", "root"}, {"cpu", 95}, {"mem", 2}},
              {{"cmd", ""}, {"name", "b"}, {"pid", 2}, {"user", "root"}, {"cpu", 125}, {"mem", 1}},
              {{"cmd", "c"}, {"name", "c"}, {"pid", 3}, {"user", "qn"}, {"cpu", 0}, {"mem", 310}}}}};
        for (const auto &[name, traffic] : interfaces)
            overview["ifaces"][name] = {traffic.sent, traffic.received, 0, 0, 0, 0, 0, 0};
        set_packed_output("overview.py", overview.dump());
    }

    void open_overview() {
        open();
        button = find<QWidget>("tab_overview")->findChild<QPushButton *>("button_refresh");
        interfaces = find<QTreeView>("tview_nic");
        processes = find<QTreeView>("tview_process");
        QObject::connect(processes->model(), &QAbstractItemModel::rowsRemoved, processes, [this] { ++answers; });
        wait_for_answer(0);
    }

    void refresh() {
        const int before = answers;
        emit button->clicked();
        wait_for_answer(before);
    }

    void come_back() {
        const int before = answers;
        pages->setCurrentIndex(1);
        pages->setCurrentIndex(0);
        EXPECT_EQ(rows(interfaces)[0][0], "Collecting data...");
        wait_for_answer(before);
    }

    void wait_for_answer(int before) {
        EXPECT_TRUE(bench.wait_for([&] { return answers > before && processes->model()->rowCount() > 0; }));
    }

    static QList<QStringList> rows(const QTreeView *table) {
        QList<QStringList> rows;
        for (int row = 0; row < table->model()->rowCount(); ++row) {
            rows.append(QStringList());
            for (int column = 0; column < table->model()->columnCount(); ++column)
                rows.last() += table->model()->index(row, column).data().toString();
        }
        return rows;
    }

    QPushButton *button = nullptr;
    QTreeView *interfaces = nullptr, *processes = nullptr;
    int answers = 0;
};

} // namespace

TEST_F(Overview, ShowsTheLoad) {
    set_overview({});
    open_overview();
    EXPECT_EQ(find<QLabel>("label_uptime_value")->text(), "1 day 1 hour 1 minute");
    EXPECT_EQ(find<QProgressBar>("pbar_cpu")->format(), "3.0%");
    EXPECT_EQ(find<QProgressBar>("pbar_memory")->format(), "25.0% [128.00 of 512.00 MiB]");
    EXPECT_EQ(find<QProgressBar>("pbar_memory")->value(), 25);
    EXPECT_EQ(find<QProgressBar>("pbar_storage")->format(), "22.5% [0.84 of 3.73 GiB]");
    EXPECT_EQ(rows(processes), (QList<QStringList>{{"b", "2", "root", "12.5%", "0.1%"},
                                                   {"a", "1", "root", "9.5%", "0.2%"},
                                                   {"c", "3", "qn", "0.0%", "31.0%"}}));

    find<QSpinBox>("sbox_number_of_process")->setValue(1);
    find<QComboBox>("cbox_based_on")->setCurrentText("Memory");
    refresh();
    EXPECT_EQ(rows(processes), (QList<QStringList>{{"c", "3", "qn", "0.0%", "31.0%"}}));
    EXPECT_EQ(processes->header()->sortIndicatorSection(), 4);
}

TEST_F(Overview, ShowsRatesFromTheSecondUpdateOn) {
    const QString collecting = "Collecting data...";
    std::map<std::string, Traffic> traffic;
    for (int i = 1; i <= 12; ++i)
        traffic["eth" + std::to_string(i)] = {0, 0};
    set_overview(traffic);
    open_overview();
    come_back(); // the tab may already have refreshed twice while it opened
    ASSERT_EQ(rows(interfaces).size(), 12);
    EXPECT_EQ(rows(interfaces)[0].mid(1), QStringList({collecting, collecting}));

    for (int i = 1; i <= 12; ++i)
        traffic["eth" + std::to_string(i)].received = i * 1'000'000;
    traffic["wlan0"] = {5, 5};
    set_overview(traffic);
    refresh();
    const QList<QStringList> table = rows(interfaces);
    ASSERT_EQ(table.size(), 13);
    EXPECT_EQ(table[0], QStringList({"wlan0", collecting, collecting})); // it is new
    for (int i = 1; i <= 12; ++i) {
        EXPECT_EQ(table[i][0], QString("eth%1").arg(13 - i)); // the fastest first
        EXPECT_TRUE(table[i][1].endsWith(" KiB/s"));
        EXPECT_EQ(table[i][2], "0.0 KiB/s");
    }

    come_back(); // drops the old values, so there are no rates yet
    EXPECT_EQ(rows(interfaces)[2][1], collecting);
}

TEST_F(Overview, ContinuesAfterAFailure) {
    set_overview({});
    open_overview();
    const auto *error = find<QLabel>("label_error");
    board.set_run("overview.py", {.exit_code = 1, .errors = "a < b"});
    emit button->clicked();
    EXPECT_TRUE(bench.wait_for([&] { return error->isVisible(); }));
    EXPECT_EQ(error->text(), "<b>Error:</b> Script error 1: a &lt; b");
    board.set_run("overview.py", {.output = "neither compressed nor JSON"});
    EXPECT_TRUE(bench.wait_for([&] { return !error->isVisible(); })); // refreshes by itself after three seconds
    EXPECT_EQ(rows(processes).size(), 3);
}

TEST_F(Overview, ReleasesAllObjectsAfterAHundredUpdates) {
    set_overview({});
    open_overview();
    // The versions are the last thing that the tab itself requests. From then on, it should hold no further references.
    ASSERT_TRUE(bench.wait_for([&] {
        return std::ranges::any_of(board.calls("spawn_process"), [](const simulated_oxa::Call &call) {
            return call.arguments.dump().find("update_qn_software_get_installed_versions") != std::string::npos;
        });
    }));
    wait_for_scripts();
    const int references = board.references();
    for (int look = 0; look < 100; ++look)
        refresh();
    wait_for_scripts();
    EXPECT_TRUE(board.wait_for([&] { return board.references() <= references; }))
        << references << " became " << board.references();
}

TEST_F(Overview, ItsScriptRuns) {
    open_overview();
    EXPECT_TRUE(find<QProgressBar>("pbar_memory")->format().endsWith(" of 1000.00 MiB]"));
    find<QComboBox>("cbox_based_on")->setCurrentText("Memory");
    refresh();
    ASSERT_EQ(rows(processes).size(), 5);
    EXPECT_EQ(rows(processes)[0][0], "Xorg");
    EXPECT_EQ(rows(processes)[0][4], "5.2%");
    EXPECT_EQ(rows(interfaces).size(), 2);
}
