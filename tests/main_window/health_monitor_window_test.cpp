#include "main_window/health_monitor_window.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <QFileDialog>
#include <QHeaderView>

#include "bindings/quorb_master.h"
#include "bindings/quorblet_dual_button.h"
#include "bindings/quorblet_dual_button_v2.h"
#include "tests/support/tab_bench.h"

using namespace std::chrono_literals;

namespace {

// A board with two modules, of which only the newer one counts errors.
class HealthMonitorTest : public testing::Test {
protected:
    HealthMonitorTest() {
        for (const char *uid : {"6abc", "new", "odd"})
            bench.add(uid);
        const auto board = inventory().get_device_info("6abc");
        board->name = "Board, first";
        for (const char *uid : {"new", "odd"}) {
            const auto module = inventory().get_device_info(uid);
            board->connections_add_item({module->position, module});
            module->reverse_connection = board;
        }
        count_errors(5);
        this->board.set("get_spiqnp_error_count", {{"error_count_frame", 3}}, "a");
        bench.finish_calls();
        EXPECT_TRUE(bench.wait_for([this] { return !is_following(); }));
        window.refresh();
        window.show();
    }

    // Returns whether changes of the inventory still have to be displayed.
    bool is_following() const {
        return std::ranges::any_of(window.findChildren<QTimer *>(),
                                   [](const QTimer *timer) { return timer->isSingleShot() && timer->isActive(); });
    }

    void count_errors(int frame_errors) { module.set("get_spiqnp_error_count", {{"error_count_frame", frame_errors}}); }
    size_t reads() { return module.requests("get_spiqnp_error_count").size(); }

    // Returns the cell in the row of this UID and the column with this title.
    QModelIndex cell(const QString &uid, const QString &title) {
        const QAbstractItemModel &model = *tree->model();
        for (const QModelIndex &name :
             model.match(model.index(0, 0), Qt::DisplayRole, "*", -1, Qt::MatchWildcard | Qt::MatchRecursive)) {
            for (int column = 0; column < model.columnCount(); ++column) {
                if (name.siblingAtColumn(1).data() == uid && model.headerData(column, Qt::Horizontal) == title)
                    return name.siblingAtColumn(column);
            }
        }
        return {};
    }
    bool shows(const QString &uid, const QString &title, const QString &text, bool bold) {
        return bench.wait_for([&] {
            const QModelIndex index = cell(uid, title);
            return index.data() == text && index.data(Qt::FontRole).value<QFont>().bold() == bold;
        });
    }

    QStringList save() {
        const QTemporaryDir directory;
        const QString path = directory.filePath("report.csv");
        QTimer::singleShot(0, &window, [&] {
            auto *dialog = qobject_cast<QFileDialog *>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            EXPECT_THAT(dialog->selectedFiles().value(0).toStdString(),
                        testing::ContainsRegex("/quorbv_health_report_[0-9-]{10}_[0-9-]{8}\\.csv$"));
            dialog->selectFile(path);
            static_cast<QDialog *>(dialog)->accept();
        });
        window.findChild<QAbstractButton *>("button_save_report_to_csv_file")->click();
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        return QString(file.readAll()).split("\r\n");
    }

    TabBench bench;
    SimulatedDevice &board = bench.simulator.plug<QuorbMaster>("6abc", {.position = '0'});
    SimulatedDevice &module = bench.simulator.plug<QuorbletDualButtonV2>("new", {.parent = "6abc", .position = 'a'});
    SimulatedDevice &old = bench.simulator.plug<QuorbletDualButton>("odd", {.parent = "6abc", .position = 'b'});

    std::chrono::steady_clock::time_point now{1h};
    HealthMonitorWindow window{nullptr, [this] { return now; }};
    QTreeView *const tree = window.findChild<QTreeView *>();
};

const QString FRAME_ERRORS = "SPIQNP Frame Errors", METRIC_ERRORS = "Metric Errors";

} // namespace

TEST_F(HealthMonitorTest, MarksRecentChanges) {
    EXPECT_TRUE(shows("new", FRAME_ERRORS, "5", true));
    now += 6s;
    EXPECT_TRUE(shows("new", FRAME_ERRORS, "5", false));
    count_errors(6);
    EXPECT_TRUE(shows("new", FRAME_ERRORS, "6", true));
    EXPECT_FALSE(cell("odd", FRAME_ERRORS).data().isValid());

    window.refresh();
    EXPECT_TRUE(shows("new", FRAME_ERRORS, "6", true)) << "a new row shows what is known";
}

TEST_F(HealthMonitorTest, SaysThatItIsSortedByPosition) {
    EXPECT_TRUE(tree->header()->isSortIndicatorShown());
    EXPECT_EQ(tree->header()->sortIndicatorSection(), 2);
}

TEST_F(HealthMonitorTest, CountsFailedReads) {
    module.misbehave({.error_code = 3}, "get_spiqnp_error_count");
    EXPECT_TRUE(shows("new", METRIC_ERRORS, "1", true));
    EXPECT_TRUE(shows("new", METRIC_ERRORS, "2", true));
    EXPECT_TRUE(shows("odd", METRIC_ERRORS, "0", false));
}

TEST_F(HealthMonitorTest, ReadsOneDeviceAtATimeAndOnlyWhileOpen) {
    EXPECT_TRUE(shows("new", FRAME_ERRORS, "5", true));
    module.misbehave({.delay = 500ms}, "get_spiqnp_error_count");
    const size_t before = reads();
    EXPECT_TRUE(bench.wait_for([&] { return reads() > before; }));
    for (int i = 0; i < 5; ++i)
        window.refresh();
    bench.finish_calls();
    EXPECT_EQ(reads(), before + 1);

    // A lost connection drops the pending read. Reading must go on.
    EXPECT_TRUE(bench.wait_for([&] { return reads() > before + 1; }));
    async_next_session();
    EXPECT_TRUE(bench.wait_for([&] { return reads() > before + 2; }));

    bench.finish_calls();
    window.close();
    const size_t closed = reads();
    QTest::qWait(1200);
    EXPECT_EQ(reads(), closed);
}

TEST_F(HealthMonitorTest, SavesAReport) {
    EXPECT_TRUE(shows("new", FRAME_ERRORS, "5", true));
    now += 6s;
    EXPECT_TRUE(shows("new", FRAME_ERRORS, "5", false));
    count_errors(6);
    EXPECT_TRUE(shows("new", FRAME_ERRORS, "6", true));
    const QStringList lines = save();
    ASSERT_EQ(lines.size(), 5);
    EXPECT_EQ(lines[0], "Name,UID,Position,FW Version,Metric Errors,SPIQNP ACK Checksum Errors,"
                        "SPIQNP Message Checksum Errors,SPIQNP Frame Errors,SPIQNP Overflow Errors");
    EXPECT_EQ(lines[1], "\"Board, first\",6abc,0,2.4.10,0,\"A: 0, B: 0, C: 0, D: 0\",\"A: 0, B: 0, C: 0, D: 0\","
                        "\"A: 3, B: 0, C: 0, D: 0\",\"A: 0, B: 0, C: 0, D: 0\"");
    EXPECT_EQ(lines[2], "  Dual Button Quorblet 2.0,new,A,2.4.10,0,0,0,6 <!>,0");
    EXPECT_EQ(lines[3], "  Dual Button Quorblet,odd,B,2.4.10,0,,,,");
}
