#pragma once

#include <QComboBox>
#include <QStackedWidget>

#include "bindings/quorblet_rs485.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/plugins/rs485/modbus_log.h"
#include "widgets/digit_validators.h"
#include "widgets/error_counter.h"
#include "widgets/spin_boxes.h"

namespace rs485 {

struct ModbusRequest {
    int slave_address;
    int address;                     // counts from 1
    int count;                       // of values to read or write
    std::vector<bool> coils;         // to write
    std::vector<uint16_t> registers; // to write
};

// Sends requests to the slaves on the bus, one at a time, and logs them with their responses.
class ModbusMaster : public QWidget {
public:
    ModbusMaster(PluginBase &tab, const QuorbletRS485 &device, ErrorCounter *stream_errors,
                 std::function<bool()> is_master);

    // The caller places both, and saves the time-out with the module's other settings.
    ModbusLog *log() const { return log_; }
    QSpinBox *request_timeout() const { return request_timeout_; }

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    void add_controls();
    void choose_function(int index);
    ModbusRequest take_request() const;

    void send();
    void sent(ModbusEvent request, int request_id);
    void end_sending();
    void follow_responses();
    void receive(ModbusEvent response);
    void give_up_waiting();

    PluginBase &tab_;
    const QuorbletRS485 device_;
    ErrorCounter *const stream_errors_;
    const std::function<bool()> is_master_;
    ModbusLog *const log_ = new ModbusLog(ModbusLog::Side::master);

    QComboBox *const function_;
    QSpinBox *const slave_address_, *const request_timeout_;
    FixedSizeLabel *const number_label_, *const value_label_;
    LeadingZeroSpinBox *const number_;
    QStackedWidget *const values_; // inputs for a request's values; each function uses one
    QSpinBox *const count_;
    SpinBoxHex *const register_;
    QComboBox *const coil_, *const list_;
    const BinValidator coils_validator_{1968, 1};
    const HexValidator registers_validator_{246, 4};
    QPushButton *const send_button_;

    bool sending_ = false;                     // until the request's ID is known
    std::vector<ModbusEvent> early_responses_; // received while sending_
    std::vector<ModbusEvent> unanswered_;
    QTimer answer_timer_; // time-out of the latest request
};

} // namespace rs485
