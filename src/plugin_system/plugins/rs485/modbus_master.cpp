#include "plugin_system/plugins/rs485/modbus_master.h"

#include <QKeyEvent>

#include "plugin_system/messages.h"
#include "widgets/value_control.h"

namespace rs485 {

using Dev = QuorbletRS485;

constexpr int SLACK_MS = 2600;         // extra time for a response after the module's own time-out
constexpr size_t MAX_UNANSWERED = 255; // request IDs are reused after that

namespace {

enum class Value { count, register_value, coil, coils, registers };

struct MasterFunction {
    ModbusFunction function;
    const char *number_label, *value_label;
    Value value;
    std::function<int(const Dev &, const ModbusRequest &)> send;
};

auto reads(uint8_t (Dev::*call)(Checked<uint8_t>, Checked<uint32_t>, Checked<uint16_t>) const) {
    return [call](const Dev &device, const ModbusRequest &request) {
        return (device.*call)(request.slave_address, request.address, request.count);
    };
}

const MasterFunction FUNCTIONS[] = {
    {READ_COILS, "First Coil Number:", "Number of Coils:", Value::count, reads(&Dev::modbus_master_read_coils)},
    {READ_HOLDING_REGISTERS, "First Register Number:", "Number of Registers:", Value::count,
     reads(&Dev::modbus_master_read_holding_registers)},
    {WRITE_SINGLE_COIL, "Coil Number:", "Coil Value:", Value::coil,
     [](const Dev &device, const ModbusRequest &r) {
         return device.modbus_master_write_single_coil(r.slave_address, r.address, r.coils[0]);
     }},
    {WRITE_SINGLE_REGISTER, "Register Number:", "Register Value [Hex]:", Value::register_value,
     [](const Dev &device, const ModbusRequest &r) {
         return device.modbus_master_write_single_register(r.slave_address, r.address, r.registers[0]);
     }},
    {WRITE_MULTIPLE_COILS, "First Coil Number:", "Coil Values [0 or 1]", Value::coils,
     [](const Dev &device, const ModbusRequest &r) {
         return device.modbus_master_write_multiple_coils(r.slave_address, r.address, r.coils);
     }},
    {WRITE_MULTIPLE_REGISTERS, "First Register Number:", "Register Values [Hex]", Value::registers,
     [](const Dev &device, const ModbusRequest &r) {
         return device.modbus_master_write_multiple_registers(r.slave_address, r.address, r.registers);
     }},
    {READ_DISCRETE_INPUTS, "First Input Number:", "Number of Inputs:", Value::count,
     reads(&Dev::modbus_master_read_discrete_inputs)},
    {READ_INPUT_REGISTERS, "First Input Number:", "Number of Inputs:", Value::count,
     reads(&Dev::modbus_master_read_input_registers)},
};

} // namespace

ModbusMaster::ModbusMaster(PluginBase &tab, const Dev &device, ErrorCounter *stream_errors,
                           std::function<bool()> is_master)
    : tab_(tab),
      device_(device),
      stream_errors_(stream_errors),
      is_master_(std::move(is_master)),
      function_(new QComboBox),
      slave_address_(number(0, 255, 1)),
      request_timeout_(number(1, 60'000, 1)),
      number_label_(new FixedSizeLabel),
      value_label_(new FixedSizeLabel),
      number_(new LeadingZeroSpinBox),
      values_(new QStackedWidget),
      count_(number(1, 1, 1)),
      register_(new SpinBoxHex(nullptr, 0, 4)),
      coil_(choice({"True", "False"})),
      list_(new QComboBox),
      send_button_(named(new QPushButton("Send Request"))) {
    add_controls();
    follow_responses();

    connect(function_, qOverload<int>(&QComboBox::currentIndexChanged), this, &ModbusMaster::choose_function);
    choose_function(0);
    connect(send_button_, &QPushButton::clicked, this, &ModbusMaster::send);
    send_button_->setDefault(true);
    answer_timer_.setSingleShot(true);
    connect(&answer_timer_, &QTimer::timeout, this, &ModbusMaster::give_up_waiting);
    connect(&tab, &PluginBase::stopped, &answer_timer_, &QTimer::stop);
    // The response to the last request may have been lost with the connection.
    connect(&tab, &PluginBase::started, this, [this] {
        end_sending();
        send_button_->setEnabled(true);
    });
}

void ModbusMaster::add_controls() {
    for (const MasterFunction &function : FUNCTIONS) {
        function_->addItem(function.function.name);
        number_label_->reserve({function.number_label});
        value_label_->reserve({function.value_label});
    }
    slave_address_->setObjectName("spin_requested_slave_address"); // the module's own address has a field, too
    number_->setObjectName("spin_entity_number"); // screen readers say the label, which depends on the function
    register_->setMaximum(65'535);
    list_->setEditable(true);
    list_->setCompleter(nullptr);
    list_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    const std::pair<QWidget *, QString> inputs[] = {
        {count_, "Count"}, {register_, "Register Value"}, {coil_, "Coil Value"}, {list_, "Values"}};
    for (const auto &[input, name] : inputs)
        values_->addWidget(named(input, name));

    auto *left = new QFormLayout, *right = new QFormLayout;
    add_row(left, "Function:", function_);
    add_row(left, "Slave Address:", slave_address_);
    add_row(left, "Request Timeout [ms]:", request_timeout_);
    number_label_->setBuddy(number_);
    right->addRow(number_label_, number_);
    right->addRow(value_label_, values_);
    right->addRow(send_button_);
    auto *layout = new QHBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addLayout(left);
    layout->addSpacing(20);
    layout->addLayout(right, 1);
}

void ModbusMaster::choose_function(int index) {
    const MasterFunction &function = FUNCTIONS[index];
    number_label_->setText(function.number_label);
    number_->setRange(function.function.first_number, function.function.last_number());
    number_->setValue(function.function.first_number);
    number_->use_leading_zeros(function.function.first_number == 1 ? 6 : 0);

    const bool takes_coils = function.value == Value::coils;
    QWidget *const inputs[] = {count_, register_, coil_, list_, list_};
    values_->setCurrentWidget(inputs[size_t(function.value)]);
    value_label_->setText(function.value_label);
    value_label_->setBuddy(values_->currentWidget());
    if (function.value == Value::count)
        count_->setMaximum(function.function.max_count);
    if (values_->currentWidget() != list_)
        return;
    list_->clear();
    list_->setValidator(takes_coils ? static_cast<const QValidator *>(&coils_validator_) : &registers_validator_);
}

void ModbusMaster::keyPressEvent(QKeyEvent *event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        send_button_->click();
    else
        QWidget::keyPressEvent(event);
}

ModbusRequest ModbusMaster::take_request() const {
    const MasterFunction &function = FUNCTIONS[function_->currentIndex()];
    ModbusRequest request{slave_address_->value(), number_->value() - function.function.first_number + 1};
    QString list = list_->currentText();
    switch (function.value) {
    case Value::count:
        request.count = count_->value();
        return request;
    case Value::register_value:
        request.registers = {uint16_t(register_->value())};
        break;
    case Value::coil:
        request.coils = {coil_->currentText() == "True"};
        break;
    case Value::coils:
        for (const QChar digit : list.remove(' '))
            request.coils.push_back(digit == '1');
        break;
    case Value::registers:
        registers_validator_.fixup(list); // completes the last register
        for (const QString &digits : list.split(' ', Qt::SkipEmptyParts))
            request.registers.push_back(digits.toUShort(nullptr, 16));
        break;
    }
    request.count = int(request.coils.size() + request.registers.size());
    return request;
}

void ModbusMaster::send() {
    if (!is_master_())
        return show_error(tab_.name(), "The Quorblet needs to be in Modbus master mode to perform this operation");
    const ModbusRequest request = take_request();
    if (request.count == 0)
        return;
    const MasterFunction &function = FUNCTIONS[function_->currentIndex()];
    const ModbusEvent event{.is_request = true,
                            .slave_address = QString::number(request.slave_address),
                            .function = function.function.name,
                            .address = number_->value(),
                            .count = request.count,
                            .data = modbus_data(request.coils) + modbus_data(request.registers)};
    sending_ = true;
    send_button_->setEnabled(false);
    tab_.queue_for(
        this, [device = device_, send = function.send, request] { return send(device, request); },
        [=, this](int request_id) { sent(event, request_id); }, OnFailure::ignore,
        [=, this](const Failure &failure) {
            report_failure(tab_, failure);
            if (failure.is(Error::TIMEOUT))
                log_->add(event.with_exception(EXCEPTION_CODE_DEVICE_TIMEOUT));
            end_sending();
            send_button_->setEnabled(true);
        });
}

void ModbusMaster::sent(ModbusEvent request, int request_id) {
    if (request_id == 0) {
        send_button_->setEnabled(true);
        show_error(tab_.name(), "Failed to process the request");
    } else {
        request.request_id = request_id;
        log_->add(request);
        unanswered_.push_back(request);
        if (unanswered_.size() > MAX_UNANSWERED)
            unanswered_.erase(unanswered_.begin());
        answer_timer_.start(request_timeout_->value() + SLACK_MS);
    }
    end_sending();
}

void ModbusMaster::end_sending() {
    sending_ = false;
    for (const ModbusEvent &response : std::exchange(early_responses_, {}))
        receive(response);
}

void ModbusMaster::give_up_waiting() {
    log_->add(unanswered_.back().response().with_exception(EXCEPTION_CODE_DEVICE_TIMEOUT)); // it may still arrive
    send_button_->setEnabled(true);
}

void ModbusMaster::receive(ModbusEvent response) {
    if (sending_)
        return early_responses_.push_back(response);
    const auto request = std::find_if(unanswered_.rbegin(), unanswered_.rend(), [&](const ModbusEvent &request) {
        return request.request_id == response.request_id;
    });
    if (request == unanswered_.rend()) {
        response.slave_address = "Master (self)";
    } else {
        response.slave_address = request->slave_address;
        response.address = request->address;
        response.count = request->count;
        if (request == unanswered_.rbegin()) { // not a late response to an earlier request
            answer_timer_.stop();
            send_button_->setEnabled(true);
        }
        unanswered_.erase(std::next(request).base());
    }
    log_->add(response);
}

void ModbusMaster::follow_responses() {
    const auto follow_writing = [this](auto callback, const ModbusFunction &function) {
        tab_.on_callback(callback, [=, this](int request_id, int exception_code) {
            receive({.request_id = request_id, .function = function.name, .exception_code = exception_code});
        });
    };
    const auto follow_reading = [this](auto callback, const ModbusFunction &function) {
        tab_.on_callback(callback, [=, this](int request_id, int exception_code, const auto &data) {
            if (!data)
                stream_errors_->increase();
            receive({.request_id = request_id,
                     .function = function.name,
                     .data = data ? modbus_data(*data) : "",
                     .exception_code = data ? exception_code : EXCEPTION_CODE_STREAM_OUT_OF_SYNC});
        });
    };
    follow_reading(Dev::CALLBACK_MODBUS_MASTER_READ_COILS_RESPONSE, READ_COILS);
    follow_reading(Dev::CALLBACK_MODBUS_MASTER_READ_HOLDING_REGISTERS_RESPONSE, READ_HOLDING_REGISTERS);
    follow_reading(Dev::CALLBACK_MODBUS_MASTER_READ_DISCRETE_INPUTS_RESPONSE, READ_DISCRETE_INPUTS);
    follow_reading(Dev::CALLBACK_MODBUS_MASTER_READ_INPUT_REGISTERS_RESPONSE, READ_INPUT_REGISTERS);
    follow_writing(Dev::CALLBACK_MODBUS_MASTER_WRITE_SINGLE_COIL_RESPONSE, WRITE_SINGLE_COIL);
    follow_writing(Dev::CALLBACK_MODBUS_MASTER_WRITE_SINGLE_REGISTER_RESPONSE, WRITE_SINGLE_REGISTER);
    follow_writing(Dev::CALLBACK_MODBUS_MASTER_WRITE_MULTIPLE_COILS_RESPONSE, WRITE_MULTIPLE_COILS);
    follow_writing(Dev::CALLBACK_MODBUS_MASTER_WRITE_MULTIPLE_REGISTERS_RESPONSE, WRITE_MULTIPLE_REGISTERS);
}

} // namespace rs485
