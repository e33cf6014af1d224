#pragma once

#include <optional>
#include <vector>

#include <QStandardItemModel>
#include <QTreeView>

class PluginBase;
struct Failure;

namespace rs485 {

// Additional codes for the log, which the module doesn't report itself.
constexpr int EXCEPTION_CODE_STREAM_OUT_OF_SYNC = -2; // a part of the message's data was lost
constexpr int EXCEPTION_CODE_DEVICE_TIMEOUT = -3;

// A Modbus function. For users, its coils or registers are numbered from first_number on, in messages from 1.
struct ModbusFunction {
    const char *name;
    int first_number;
    int max_count = 0; // per read request

    int last_number() const { return first_number + 65535; }
};
constexpr ModbusFunction READ_COILS{"Read Coils", 1, 2000},
    READ_HOLDING_REGISTERS{"Read Holding Registers", 400'001, 125}, WRITE_SINGLE_COIL{"Write Single Coil", 1},
    WRITE_SINGLE_REGISTER{"Write Single Register", 400'001}, WRITE_MULTIPLE_COILS{"Write Multiple Coils", 1},
    WRITE_MULTIPLE_REGISTERS{"Write Multiple Registers", 400'001},
    READ_DISCRETE_INPUTS{"Read Discrete Inputs", 100'001, 2000},
    READ_INPUT_REGISTERS{"Read Input Registers", 300'001, 125};

// A request or a response. Unknown numbers are shown as "?".
struct ModbusEvent {
    bool is_request = false;
    std::optional<int> request_id;
    QString slave_address; // only shown in a master's log
    QString function;
    std::optional<int> address, count;
    QString data;
    int exception_code = 0;

    ModbusEvent response(const QString &response_data = {}) const {
        return {false, request_id, slave_address, function, address, count, response_data};
    }
    ModbusEvent with_exception(int code) const {
        ModbusEvent event = *this;
        event.exception_code = code;
        return event;
    }
};

QString modbus_data(const std::vector<bool> &coils);         // "True False"
QString modbus_data(const std::vector<uint16_t> &registers); // "0001 ABCD"

// Counts a time-out of the module, and shows any other error to the user.
void report_failure(PluginBase &tab, const Failure &failure);

// A table of the module's latest requests and responses, as a master or as a slave.
class ModbusLog : public QTreeView {
public:
    enum class Side { master, slave };
    explicit ModbusLog(Side side);

    void add(const ModbusEvent &event);
    void clear();

private:
    const Side side_;
    QStandardItemModel model_;
};

} // namespace rs485
