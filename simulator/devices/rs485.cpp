#include "simulator/devices/serial_cable.h"

// All RS485 modules of a simulator share a bus. In RS485 mode, they receive each other's text, and a single module its
// own. A Modbus master sends requests to the slave with the given address.
namespace {

constexpr int MODE_RS485 = 0, MODE_MODBUS_MASTER_RTU = 1, MODE_MODBUS_SLAVE_RTU = 2;
constexpr int NO_ANSWER = -1;
constexpr auto TRANSMISSION = 2ms;

const std::string MODBUS_FUNCTIONS[] = {"read_coils",           "read_holding_registers",  "read_discrete_inputs",
                                        "read_input_registers", "write_single_coil",       "write_single_register",
                                        "write_multiple_coils", "write_multiple_registers"};

std::vector<SimulatedDevice *> others_in_mode(const SimulatedDevice &device, int mode) {
    std::vector<SimulatedDevice *> others = device.others_of_kind();
    std::erase_if(others, [mode](SimulatedDevice *other) { return other->get("get_mode") != mode; });
    return others;
}

std::string callback_name(const std::string &side, const std::string &function, const std::string &message) {
    std::string name = "CALLBACK_MODBUS_" + side + "_" + function + "_" + message;
    std::ranges::transform(name, name.begin(), [](unsigned char c) { return std::toupper(c); });
    return name;
}

void count_error(SimulatedDevice &master, int exception_code) {
    static const std::map<int, std::string> COUNTS = {{NO_ANSWER, "timeout_error_count"},
                                                      {1, "illegal_function_error_count"},
                                                      {2, "illegal_data_address_error_count"},
                                                      {3, "illegal_data_value_error_count"},
                                                      {4, "slave_device_failure_error_count"}};
    const auto count = COUNTS.find(exception_code);
    if (count == COUNTS.end())
        return;
    json counts = master.get("get_modbus_common_error_count");
    counts[count->second] = counts[count->second].get<int>() + 1;
    master.store("get_modbus_common_error_count", counts);
}

void respond(SimulatedDevice &master, const std::string &function, int request_id, int exception_code,
             const json &data = json::array()) {
    count_error(master, exception_code);
    json response = {request_id, exception_code};
    if (function.starts_with("read"))
        response.push_back(data);
    master.callback(callback_name("master", function, "response"), response);
}

// Returns the name of the timer that runs while a master waits for the answer. The slave uses the same request_id.
std::string waiting_for(const std::string &function, int request_id) {
    return function + std::to_string(request_id);
}

void ask(SimulatedDevice &master, const std::string &function, int request_id, int slave_address, const json &request) {
    const int timeout = master.get("get_modbus_configuration")["master_request_timeout"];
    master.after(waiting_for(function, request_id), TRANSMISSION + milliseconds(timeout),
                 [=, &master] { respond(master, function, request_id, NO_ANSWER); });
    master.after("transmission", TRANSMISSION, [=, &master] {
        for (SimulatedDevice *slave : others_in_mode(master, MODE_MODBUS_SLAVE_RTU)) {
            if (slave->get("get_modbus_configuration")["slave_address"] == slave_address)
                slave->callback(callback_name("slave", function, "request"), request);
        }
    });
}

void answer(const SimulatedDevice &slave, int request_id, int exception_code, const json &data = json::array()) {
    for (SimulatedDevice *master : others_in_mode(slave, MODE_MODBUS_MASTER_RTU)) {
        for (const std::string &function : MODBUS_FUNCTIONS) {
            const std::string timer = waiting_for(function, request_id);
            if (master->remaining(timer) == 0)
                continue;
            master->cancel(timer);
            respond(*master, function, request_id, exception_code, data);
        }
    }
}

// Appends a chunk to sequence. Returns whether the sequence is complete.
bool join(json &sequence, const json &chunk) {
    json data;
    size_t length = 0;
    for (const auto &[field, value] : chunk.items()) {
        if (field.ends_with("_length"))
            length = value;
        else if (field.ends_with("_chunk_offset") && value == 0)
            sequence = json::array();
        else if (field.ends_with("_chunk_data"))
            data = value;
    }
    std::copy_n(data.begin(), std::min(data.size(), length - std::min(length, sequence.size())),
                std::back_inserter(sequence));
    return sequence.size() == length;
}

void equip_modbus_master(SimulatedDevice &device) {
    const auto last_request = std::make_shared<int>(0);
    const auto begin = [=, &device](const std::string &function, int slave_address, json request) {
        if (device.get("get_mode") != MODE_MODBUS_MASTER_RTU)
            return 0;
        *last_request = *last_request % 255 + 1;
        if (request.is_array())
            request.insert(request.begin(), *last_request);
        else
            request["request_id"] = *last_request;
        ask(device, function, *last_request, slave_address, request);
        return *last_request;
    };
    for (const std::string &function : MODBUS_FUNCTIONS) {
        const std::string name = "modbus_master_" + function;
        if (function.starts_with("write_multiple"))
            device.answer(name + "_low_level", [=, sequence = json()](const json &chunk) mutable {
                return join(sequence, chunk)
                           ? begin(function, chunk["slave_address"], {chunk["starting_address"], sequence})
                           : 0; // the answer to the last chunk counts
            });
        else
            device.answer(name, [=](json request) {
                const int slave_address = request["slave_address"];
                request.erase("slave_address");
                return begin(function, slave_address, request);
            });
    }
}

void equip_modbus_slave(SimulatedDevice &device) {
    for (const std::string &function : MODBUS_FUNCTIONS) {
        const std::string name = "modbus_slave_answer_" + function + "_request";
        if (function.starts_with("read"))
            device.answer(name + "_low_level", [&device, sequence = json()](const json &chunk) mutable {
                if (join(sequence, chunk))
                    answer(device, chunk["request_id"], 0, sequence);
            });
        else
            device.answer(name, [&](int request_id) { answer(device, request_id, 0); });
    }
    device.answer("modbus_slave_report_exception",
                  [&](const json &report) { answer(device, report["request_id"], report["exception_code"]); });
}

const Behaviour rs485("rs485", [](SimulatedDevice &device) {
    device.set("get_rs485_configuration", {115'200, 0, 1, 8, 0});
    device.set("get_modbus_configuration", {1, 1'000});
    device.answer("set_modbus_configuration", [&](const json &configuration) {
        if (configuration["slave_address"] > 0 && configuration["slave_address"] < 248) // others are reserved
            device.store("get_modbus_configuration", configuration);
    });
    equip_serial_cable(device, [&] { return others_in_mode(device, MODE_RS485); });
    equip_modbus_master(device);
    equip_modbus_slave(device);
});

} // namespace
