#pragma once

#include "bindings/quorblet_rs485.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/plugins/rs485/modbus_log.h"
#include "widgets/error_counter.h"

namespace rs485 {

// Shows what a master on the bus asks the module, and answers with made-up data if the user wants it.
class ModbusSlave : public QWidget {
public:
    ModbusSlave(PluginBase &tab, const QuorbletRS485 &device, ErrorCounter *stream_errors);

    // For the caller to place, and to keep like the module's other settings.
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
