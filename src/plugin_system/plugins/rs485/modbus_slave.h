#pragma once

#include "bindings/quorblet_rs485.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/plugins/rs485/modbus_log.h"
#include "widgets/error_counter.h"

namespace rs485 {

// Logs the requests of a master on the bus, and answers them with made-up data if the user wants that.
class ModbusSlave : public QWidget {
public:
    ModbusSlave(PluginBase &tab, const QuorbletRS485 &device, ErrorCounter *stream_errors);

    // The caller places both, and saves the address with the module's other settings.
    ModbusLog *log() const { return log_; }
    QSpinBox *address() const { return address_; }

private:
    void follow_requests();
    void answer(const ModbusEvent &response, std::function<void()> send);
    void refuse(const ModbusEvent &request, int exception_code);

    PluginBase &tab_;
    const QuorbletRS485 device_;
    ErrorCounter *const stream_errors_;
    ModbusLog *const log_ = new ModbusLog(ModbusLog::Side::slave);
    QSpinBox *const address_;
    QComboBox *const behaviour_;
};

} // namespace rs485
