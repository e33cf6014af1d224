#include <QTreeView>

#include "tests/plugin_system/tab_cases.h"

using testing::ElementsAre;

namespace {

constexpr int MASTER = 1, SLAVE = 2;

// A module on the bus, with its tab.
struct Station {
    Station(TabBench &bench, const std::string &uid, int mode)
        : device(bench.simulator.plug("rs485", uid)), log_name(mode == SLAVE ? "tree_slave_log" : "tree_master_log") {
        device.set("get_mode", mode);
        tab = bench.open(uid);
        bench.finish_calls();
    }

    // Returns the rows of the log, without the time.
    QStringList log() const {
        const QAbstractItemModel *model = tab->findChild<QTreeView *>(log_name)->model();
        QStringList rows;
        for (int row = 0; row < model->rowCount(); ++row) {
            QStringList cells;
            for (int column = 1; column < model->columnCount(); ++column)
                cells += model->index(row, column).data().toString();
            rows += cells.join(" | ");
        }
        return rows;
    }

    void expect_log(const QStringList &expected) const {
        EXPECT_TRUE(TabBench::wait_for([&] { return log() == expected; }))
            << log().join('\n').toStdString() << "\ninstead of\n"
            << expected.join('\n').toStdString();
    }

    void request(const std::string &function) {
        make_change(tab, {"combo_function", function});
        make_change(tab, {"button_send_request"});
    }

    QPushButton *send_button() const { return tab->findChild<QPushButton *>("button_send_request"); }

    SimulatedDevice &device;
    PluginBase *tab;

private:
    const QString log_name;
};

} // namespace

TEST(Modbus, AMasterAsksASlaveThatAnswersByItself) {
    const struct {
        std::string function;
        std::vector<Change> inputs;
        QString request, response; // entity number, count and data
        QString answer;
    } cases[] = {
        {"Read Coils", {{"spin_entity_number", 17}, {"spin_count", 3}}, "000017 | 3 | ", "True False True"},
        {"Read Holding Registers", {{"spin_count", 2}}, "400001 | 2 | ", "0001 0002"},
        {"Write Single Coil", {{"combo_coil_value", "False"}}, "000001 | 1 | False", ""},
        {"Write Single Register",
         {{"spin_entity_number", 465'536}, {"spin_register_value", 0xabc}},
         "465536 | 1 | 0ABC",
         ""},
        {"Write Multiple Coils", {{"combo_values", "1 0 1"}}, "000001 | 3 | True False True", ""},
        {"Write Multiple Registers", {{"combo_values", "0001 ABCD 7"}}, "400001 | 3 | 0001 ABCD 0007", ""},
        {"Read Discrete Inputs",
         {{"spin_count", 2000}},
         "100001 | 2000 | ",
         "True" + QString(" False True").repeated(999) + " False"},
        {"Read Input Registers", {{"spin_count", 1}}, "300001 | 1 | ", "0001"},
    };
    TabBench bench;
    Station master(bench, "abm", MASTER), slave(bench, "abs", SLAVE);
    make_change(slave.tab, {"combo_slave_behaviour", "Automatic Response"});
    int request_id = 0;
    for (const auto &c : cases) {
        SCOPED_TRACE(c.function);
        make_change(master.tab, {"combo_function", c.function});
        for (const Change &input : c.inputs)
            make_change(master.tab, input);
        QTest::keyClick(master.tab->findChild<QWidget *>(QString::fromStdString(c.inputs.back().control)),
                        Qt::Key_Return);
        EXPECT_FALSE(master.send_button()->isEnabled());

        const QString function = QString::fromStdString(c.function), id = QString::number(++request_id);
        const QString without_data = c.request.section(" | ", 0, 1) + " | ";
        const QStringList requests = {id + " | 1 | " + function + " Request | " + c.request,
                                      id + " | 1 | " + function + " Response | " + without_data + c.response};
        master.expect_log(requests);
        slave.expect_log(QStringList(requests).replaceInStrings(" | 1 | " + function, " | " + function));
        EXPECT_TRUE(master.send_button()->isEnabled());
        make_change(master.tab, {"button_clear_history"});
        make_change(slave.tab, {"button_clear_history"});
    }
}

TEST(Modbus, ASlaveThatDoesNotAnswerLetsTheMasterWait) {
    TabBench bench;
    Station master(bench, "abm", MASTER), slave(bench, "abs", SLAVE);
    master.device.set("get_modbus_configuration", {1, 50});
    master.request("Read Coils");
    master.expect_log(
        {"1 | 1 | Read Coils Request | 000001 | 1 | ", "1 | 1 | Read Coils Response | 000001 | 1 | Request timeout"});
    slave.expect_log({"1 | Read Coils Request | 000001 | 1 | "});
    expect_shown(master.tab, {"Timeouts:", "1"});
}

TEST(Modbus, ASlaveRefusesWhatHasArrivedBroken) {
    TabBench bench;
    Station slave(bench, "abs", SLAVE);
    const json first = {7, 1, 900, 0, json::array()}, third = {7, 1, 900, 880, json::array()};
    const auto receive_broken = [&] {
        for (const json &chunk : {first, third})
            slave.device.callback("CALLBACK_MODBUS_SLAVE_WRITE_MULTIPLE_COILS_REQUEST_LOW_LEVEL", chunk);
    };
    receive_broken();
    const QString request = "7 | Write Multiple Coils Request | 000001 | ? | Stream out of sync.";
    slave.expect_log({request});

    make_change(slave.tab, {"combo_slave_behaviour", "Automatic Response"});
    receive_broken();
    slave.expect_log({request, request, "7 | Write Multiple Coils Response | 000001 | ? | Slave device failure"});
    bench.finish_calls();
    EXPECT_THAT(slave.device.requests("modbus_slave_report_exception"), testing::SizeIs(1));
    EXPECT_THAT(slave.device.requests("modbus_slave_answer_write_multiple_coils_request"), testing::IsEmpty());
    expect_shown(slave.tab, {"Stream Error Count:", "2"});
}

TEST(Modbus, ASlaveRefusesCountsThatNoResponseCouldCarry) {
    TabBench bench;
    Station slave(bench, "abs", SLAVE);
    make_change(slave.tab, {"combo_slave_behaviour", "Automatic Response"});
    QStringList log = {"1 | Read Holding Registers Request | 400001 | 126 | ",
                       "1 | Read Holding Registers Response | 400001 | 126 | Received illegal data value"};
    slave.device.callback("CALLBACK_MODBUS_SLAVE_READ_HOLDING_REGISTERS_REQUEST", {1, 1, 126});
    slave.expect_log(log);
    log += {"2 | Read Coils Request | 000001 | 65535 | ",
            "2 | Read Coils Response | 000001 | 65535 | Received illegal data value"};
    slave.device.callback("CALLBACK_MODBUS_SLAVE_READ_COILS_REQUEST", {2, 1, 65'535});
    slave.expect_log(log);
    bench.finish_calls();
    const std::vector<Request> refusals = slave.device.requests("modbus_slave_report_exception");
    ASSERT_EQ(refusals.size(), 2);
    EXPECT_EQ(refusals[0].values, json({{"request_id", 1}, {"exception_code", 3}}));
}

TEST(Modbus, ResponsesGoToTheNewestRequestWithTheirNumber) {
    TabBench bench;
    Station master(bench, "abm", MASTER);
    SimulatedDevice &device = master.device;
    // The response arrives before the answer that contains the request's number.
    device.answer("modbus_master_write_single_coil", [&] {
        device.callback("CALLBACK_MODBUS_MASTER_WRITE_SINGLE_COIL_RESPONSE", {9, 2});
        return 9;
    });
    master.request("Write Single Coil");
    const QStringList written = {"9 | 1 | Write Single Coil Request | 000001 | 1 | True",
                                 "9 | 1 | Write Single Coil Response | 000001 | 1 | Received illegal data address"};
    master.expect_log(written);

    device.callback("CALLBACK_MODBUS_MASTER_READ_COILS_RESPONSE", {9, 7, json::array()});
    for (const int offset : {0, 928}) // the chunk between them is lost
        device.callback("CALLBACK_MODBUS_MASTER_READ_COILS_RESPONSE_LOW_LEVEL", {9, 0, 1000, offset, json::array()});
    master.expect_log(written + QStringList{"9 | Master (self) | Read Coils Response | ? | ? | 7",
                                            "9 | Master (self) | Read Coils Response | ? | ? | Stream out of sync."});
    expect_shown(master.tab, {"Stream Error Count:", "1"});
}

TEST(Modbus, AMasterGivesUpWaitingButTakesALateResponse) {
    TabBench bench;
    Station master(bench, "abm", MASTER);
    master.device.answer("modbus_master_read_coils", [request_id = 4]() mutable { return ++request_id; });
    make_change(master.tab, {"spin_request_timeout_ms", 1});
    master.request("Read Coils");
    QStringList log = {"5 | 1 | Read Coils Request | 000001 | 1 | ",
                       "5 | 1 | Read Coils Response | 000001 | 1 | Quorblet communication timeout."};
    master.expect_log(log);
    EXPECT_TRUE(master.send_button()->isEnabled());

    make_change(master.tab, {"button_send_request"});
    master.device.callback("CALLBACK_MODBUS_MASTER_READ_COILS_RESPONSE", {5, 0, {true}});
    log += {"6 | 1 | Read Coils Request | 000001 | 1 | ", "5 | 1 | Read Coils Response | 000001 | 1 | True"};
    master.expect_log(log);
    EXPECT_FALSE(master.send_button()->isEnabled()) << "still waits for the response to the second request";
    log += "6 | 1 | Read Coils Response | 000001 | 1 | Quorblet communication timeout.";
    master.expect_log(log);
    EXPECT_TRUE(master.send_button()->isEnabled());
}

TEST(Modbus, ReportsWhyARequestWasNotSent) {
    TabBench bench;
    Station master(bench, "abm", MASTER);
    SimulatedDevice &device = master.device;
    master.request("Write Multiple Coils"); // without any values
    bench.finish_calls();
    EXPECT_THAT(device.requests("modbus_master_write_multiple_coils_low_level"), testing::IsEmpty());

    device.answer("modbus_master_read_coils", [] { return 0; });
    master.request("Read Coils");
    EXPECT_EQ(bench.take_message(), "Failed to process the request");
    device.misbehave({.error_code = 1}, "modbus_master_read_coils");
    master.request("Read Coils");
    EXPECT_THAT(bench.take_message().toStdString(), testing::HasSubstr("(-9)"));
    EXPECT_EQ(master.log(), QStringList());

    device.misbehave({.silent = true}, "modbus_master_read_coils");
    master.request("Read Coils");
    master.expect_log({"? | 1 | Read Coils Request | 000001 | 1 | Quorblet communication timeout."});
    EXPECT_EQ(master.tab->error_count(), 1);

    make_change(master.tab, {"combo_mode", "Modbus Slave RTU"});
    make_change(master.tab, {"button_save_configuration"});
    bench.finish_calls();
    make_change(master.tab, {"button_send_request"});
    EXPECT_EQ(bench.take_message(), "The Quorblet needs to be in Modbus master mode to perform this operation");
}
