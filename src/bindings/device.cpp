#include "bindings/device.h"

#include "bindings/device_core.h"
#include "bindings/uid.h"

static uint32_t decode_uid(const std::string &text) {
    uint64_t uid = base58decode(text);
    if (uid > UINT32_MAX)
        uid = uid64_to_uid32(uid);
    if (uid == 0)
        throw Error(Error::INVALID_UID, "UID \"" + text + "\" is empty or maps to zero");
    return uint32_t(uid);
}

// The shared core

DeviceCore::DeviceCore(const std::string &uid_string, std::shared_ptr<ConnectionCore> connection,
                       const DeviceClass &device_class)
    : connection(std::move(connection)),
      device_class(device_class),
      uid_string(uid_string),
      uid(decode_uid(uid_string)),
      // Generic classes (negative) work with any device, and the daemon (0) can't be asked.
      identifier_(device_class.identifier <= 0 ? device_class.identifier : UNKNOWN_IDENTIFIER) {
    for (int function_id : {248, 249, 250, 251}) // the connection's requests to main boards
        response_expected[size_t(function_id)] = RESPONSE_EXPECTED_ALWAYS_TRUE;
    for (auto functions : {device_class.common_functions, device_class.functions})
        for (const FunctionInfo &function : functions)
            response_expected[size_t(function.id)] = function.response_expected;
}

void DeviceCore::check_not_replaced() const {
    if (replaced)
        throw Error(Error::DEVICE_REPLACED, "Device has been replaced");
}

Payload DeviceCore::request(const FunctionInfo &function, std::span<const uint8_t> payload) {
    check_not_replaced(); // the answer would go to the newer object
    return connection->request(*this, function, payload,
                               response_expected[size_t(function.id)] != RESPONSE_EXPECTED_FALSE);
}

Identity DeviceCore::get_identity() {
    Payload answer = request(GET_IDENTITY, {});
    return PayloadReader(answer, GET_IDENTITY.response).read<Identity>();
}

void DeviceCore::check_validity() {
    check_not_replaced();
    if (!is_identified()) {
        std::lock_guard lock(identification_mutex_);
        if (!is_identified())
            identifier_ = get_identity().device_identifier;
    }
    if (!is_valid())
        throw Error(Error::WRONG_DEVICE_TYPE, "UID " + uid_string + " belongs to a " +
                                                  get_device_display_name(identifier_) + " instead of the expected " +
                                                  std::string(device_class.display_name));
}

// Answers now go to the newer object, so pending requests fail at once.
void DeviceCore::replace() {
    replaced = true;
    if (pending_request_)
        pending_request_->answered.notify_one();
}

void DeviceCore::take_answer(std::span<const uint8_t> packet) {
    if (!pending_request_ || pending_request_->has_answer ||
        pending_request_->function_id != get_function_id_from_data(packet) ||
        pending_request_->sequence_number != get_sequence_number_from_data(packet))
        return; // stale answer
    std::span<const uint8_t> payload = packet.subspan(PACKET_HEADER_SIZE);
    std::ranges::copy(payload, pending_request_->answer.bytes.begin());
    pending_request_->answer.size = int(payload.size());
    pending_request_->error_code = get_error_code_from_data(packet);
    pending_request_->has_answer = true;
    pending_request_->answered.notify_one();
}

void DeviceCore::lose_answer() {
    if (!pending_request_ || pending_request_->has_answer)
        return;
    pending_request_->is_lost = true;
    pending_request_->answered.notify_one();
}

bool DeviceCore::answers_identity_question(std::span<const uint8_t> packet) const {
    return get_function_id_from_data(packet) == GET_IDENTITY.id &&
           get_sequence_number_from_data(packet) == identity_question_.sequence_number;
}

void DeviceCore::take_identity(std::span<const uint8_t> packet) {
    identity_question_.sequence_number = 0;
    std::span<const uint8_t> payload = packet.subspan(PACKET_HEADER_SIZE);
    if (get_error_code_from_data(packet) == 0 && payload.size() == size_t(payload_size(GET_IDENTITY.response)))
        identifier_ = PayloadReader(payload, GET_IDENTITY.response).read<Identity>().device_identifier;
}

// The handle

Device::Device(const std::string &uid, IPConnection &connection, const DeviceClass &device_class)
    : core_(std::make_shared<DeviceCore>(uid, connection.core_, device_class)) {
    core_->connection->add_device(*core_);
}

Identity Device::get_identity() const {
    return core_->get_identity();
}

void Device::clear_callbacks() const {
    core_->connection->clear_handlers(*core_);
}

static std::atomic<ResponseExpected> &find_response_expected(DeviceCore &core, int function_id) {
    if (function_id < 0 || function_id > 255)
        throw std::invalid_argument("Function ID " + std::to_string(function_id) + " out of range");
    auto &response_expected = core.response_expected[size_t(function_id)];
    if (response_expected == RESPONSE_EXPECTED_INVALID_FUNCTION_ID)
        throw std::invalid_argument("Invalid function ID " + std::to_string(function_id));
    return response_expected;
}

bool Device::get_response_expected(int function_id) const {
    return find_response_expected(*core_, function_id) != RESPONSE_EXPECTED_FALSE;
}

void Device::set_response_expected(int function_id, bool response_expected) const {
    auto &current = find_response_expected(*core_, function_id);
    if (current == RESPONSE_EXPECTED_ALWAYS_TRUE)
        throw std::invalid_argument("Response Expected flag cannot be changed for function ID " +
                                    std::to_string(function_id));
    current = response_expected ? RESPONSE_EXPECTED_TRUE : RESPONSE_EXPECTED_FALSE;
}

void Device::set_response_expected_all(bool response_expected) const {
    for (auto &current : core_->response_expected)
        if (current == RESPONSE_EXPECTED_TRUE || current == RESPONSE_EXPECTED_FALSE)
            current = response_expected ? RESPONSE_EXPECTED_TRUE : RESPONSE_EXPECTED_FALSE;
}

std::array<int, 3> Device::get_api_version() const {
    return device_class().api_version;
}

const DeviceClass &Device::device_class() const {
    return core_->device_class;
}

const std::string &Device::uid_string() const {
    return core_->uid_string;
}

uint32_t Device::uid() const {
    return core_->uid;
}

void Device::check_validity() const {
    core_->check_validity();
}

int Device::start_count() const {
    return core_->start_count;
}

std::unique_lock<std::mutex> Device::lock_stream() const {
    return std::unique_lock(core_->stream_mutex);
}

const FunctionInfo &Device::get_function(int function_id) const {
    if (const FunctionInfo *function = device_class().find_function(function_id))
        return *function;
    throw std::invalid_argument("Invalid function ID " + std::to_string(function_id));
}

Payload Device::send_request(const FunctionInfo &function, std::span<const uint8_t> payload) const {
    core_->check_validity();
    return core_->request(function, payload);
}

std::string_view Device::get_callback_form(int callback_id) const {
    if (const CallbackInfo *callback = device_class().find_callback(callback_id))
        return callback->payload;
    throw std::invalid_argument("Invalid callback ID " + std::to_string(callback_id));
}

std::shared_ptr<const Device::PayloadHandler> Device::find_handler(int callback_id) const {
    return core_->connection->find_handler(*core_, callback_id);
}

void Device::set_handler(int callback_id, PayloadHandler handler) const {
    auto size = size_t(payload_size(get_callback_form(std::abs(callback_id))));
    core_->connection->set_handler(*core_, callback_id, std::move(handler), size);
}
