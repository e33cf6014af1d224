#include "plugin_system/plugins/rs485/modbus_slave.h"

#include <numeric>

#include "widgets/controls.h"
#include "widgets/value_control.h"

namespace rs485 {

using Dev = QuorbletRS485;

ModbusSlave::ModbusSlave(PluginBase &tab, const Dev &device, ErrorCounter *stream_errors)
    : tab_(tab),
      device_(device),
      stream_errors_(stream_errors),
      address_(number(1, 255, 1)),
      behaviour_(choice({"None", "Automatic Response"})) {
    auto *left = new QFormLayout, *right = new QFormLayout;
    add_row(left, "Slave Address:", address_);
    add_row(right, "Slave Behaviour:", behaviour_);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addLayout(left);
    layout->addSpacing(20);
    layout->addLayout(right);
    layout->addStretch();
    follow_requests();
}

void ModbusSlave::answer(const ModbusEvent &response, std::function<void()> send) {
    if (behaviour_->currentText() == "None")
        return;
    tab_.queue_for(
        this, std::move(send), [=, this] { log_->add(response); }, OnFailure::ignore,
        [=, this](const Failure &failure) {
            report_failure(tab_, failure);
            if (failure.is(Error::TIMEOUT))
                log_->add(response.with_exception(EXCEPTION_CODE_DEVICE_TIMEOUT));
        });
}

void ModbusSlave::refuse(const ModbusEvent &request, int exception_code) {
    answer(request.response().with_exception(exception_code),
           [device = device_, id = *request.request_id, exception_code] {
               device.modbus_slave_report_exception(id, exception_code);
           });
}

static std::vector<bool> make_bits(int count) {
    std::vector<bool> bits(count);
    for (int i = 0; i < count; i += 2)
        bits[i] = true;
    return bits;
}

static std::vector<uint16_t> make_registers(int count) {
    std::vector<uint16_t> registers(count);
    std::iota(registers.begin(), registers.end(), 1);
    return registers;
}

// Return the values that a master writes, or nullopt if some of them were lost.
static std::optional<std::vector<bool>> as_list(bool coil) {
    return std::vector{coil};
}
static std::optional<std::vector<uint16_t>> as_list(uint16_t value) {
    return std::vector{value};
}
template <class T> static std::optional<std::vector<T>> as_list(const std::optional<std::vector<T>> &list) {
    return list;
}

void ModbusSlave::follow_requests() {
    const auto make_request = [](const ModbusFunction &function, int request_id, qint64 address) {
        return ModbusEvent{.is_request = true,
                           .request_id = request_id,
                           .function = function.name,
                           .address = int(function.first_number - 1 + address)};
    };
    const auto follow_reading = [=, this](auto callback, const ModbusFunction &function, auto make_data, auto send) {
        tab_.on_callback(callback, [=, this](int request_id, qint64 address, int count) {
            ModbusEvent request = make_request(function, request_id, address);
            request.count = count;
            log_->add(request);
            if (count < 1 || count > function.max_count)
                return refuse(request, Dev::EXCEPTION_CODE_ILLEGAL_DATA_VALUE);
            const auto data = make_data(count);
            answer(request.response(modbus_data(data)), [=] { send(request_id, data); });
        });
    };
    const auto follow_writing = [=, this](auto callback, const ModbusFunction &function, auto acknowledge) {
        tab_.on_callback(callback, [=, this](int request_id, qint64 address, const auto &written) {
            ModbusEvent request = make_request(function, request_id, address);
            if (const auto data = as_list(written)) {
                request.count = int(data->size());
                request.data = modbus_data(*data);
                log_->add(request);
                return answer(request.response(), [=] { acknowledge(request_id); });
            }
            stream_errors_->increase();
            request.exception_code = EXCEPTION_CODE_STREAM_OUT_OF_SYNC;
            log_->add(request);
            refuse(request, Dev::EXCEPTION_CODE_SLAVE_DEVICE_FAILURE);
        });
    };

    const Dev device = device_;
    follow_reading(Dev::CALLBACK_MODBUS_SLAVE_READ_COILS_REQUEST, READ_COILS, make_bits,
                   [=](int id, const auto &coils) { device.modbus_slave_answer_read_coils_request(id, coils); });
    follow_reading(
        Dev::CALLBACK_MODBUS_SLAVE_READ_DISCRETE_INPUTS_REQUEST, READ_DISCRETE_INPUTS, make_bits,
        [=](int id, const auto &inputs) { device.modbus_slave_answer_read_discrete_inputs_request(id, inputs); });
    follow_reading(Dev::CALLBACK_MODBUS_SLAVE_READ_HOLDING_REGISTERS_REQUEST, READ_HOLDING_REGISTERS, make_registers,
                   [=](int id, const auto &registers) {
                       device.modbus_slave_answer_read_holding_registers_request(id, registers);
                   });
    follow_reading(
        Dev::CALLBACK_MODBUS_SLAVE_READ_INPUT_REGISTERS_REQUEST, READ_INPUT_REGISTERS, make_registers,
        [=](int id, const auto &registers) { device.modbus_slave_answer_read_input_registers_request(id, registers); });
    follow_writing(Dev::CALLBACK_MODBUS_SLAVE_WRITE_SINGLE_COIL_REQUEST, WRITE_SINGLE_COIL,
                   [=](int id) { device.modbus_slave_answer_write_single_coil_request(id); });
    follow_writing(Dev::CALLBACK_MODBUS_SLAVE_WRITE_SINGLE_REGISTER_REQUEST, WRITE_SINGLE_REGISTER,
                   [=](int id) { device.modbus_slave_answer_write_single_register_request(id); });
    follow_writing(Dev::CALLBACK_MODBUS_SLAVE_WRITE_MULTIPLE_COILS_REQUEST, WRITE_MULTIPLE_COILS,
                   [=](int id) { device.modbus_slave_answer_write_multiple_coils_request(id); });
    follow_writing(Dev::CALLBACK_MODBUS_SLAVE_WRITE_MULTIPLE_REGISTERS_REQUEST, WRITE_MULTIPLE_REGISTERS,
                   [=](int id) { device.modbus_slave_answer_write_multiple_registers_request(id); });
}

} // namespace rs485
