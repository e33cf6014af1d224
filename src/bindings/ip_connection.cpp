#include "bindings/ip_connection.h"

#include "bindings/authentication_refused.h"
#include "bindings/connection_core.h"
#include "bindings/device_core.h"
#include "bindings/uid.h"

#include <QMessageAuthenticationCode>
#include <QRandomGenerator>

#include <algorithm>
#include <iostream>

IPConnection::IPConnection() : IPConnection(ConnectionTiming()) {}

IPConnection::IPConnection(const ConnectionTiming &timing) : core_(std::make_shared<ConnectionCore>(timing)) {}

IPConnection::~IPConnection() {
    core_->end();
}

void IPConnection::connect(const std::string &host, int port) {
    std::shared_ptr core = core_; // the connection may be destroyed meanwhile, which ends the attempt
    core->connect(host, port);
}

void IPConnection::disconnect() {
    core_->disconnect();
}

int IPConnection::get_connection_state() const {
    return core_->get_connection_state();
}

void IPConnection::set_auto_reconnect(bool auto_reconnect) {
    core_->set_auto_reconnect(auto_reconnect);
}

bool IPConnection::get_auto_reconnect() const {
    return core_->get_auto_reconnect();
}

void IPConnection::set_timeout(double seconds) {
    core_->set_timeout(seconds);
}

double IPConnection::get_timeout() const {
    return core_->get_timeout();
}

void IPConnection::enumerate() {
    core_->broadcast(254);
}

static std::function<void()> &exception_hook() {
    static std::function<void()> hook = [] {
        try {
            throw;
        } catch (const std::exception &exception) {
            std::cerr << "A callback handler failed: " << exception.what() << std::endl;
        } catch (...) {
            std::cerr << "A callback handler failed" << std::endl;
        }
    };
    return hook;
}

void IPConnection::set_exception_hook(std::function<void()> hook) {
    exception_hook() = std::move(hook);
}

void ConnectionCore::report_exception() {
    exception_hook()();
}

void IPConnection::register_callback(Callback<int> callback, std::function<void(int reason)> handler) {
    core_->set_handler(callback.id, std::move(handler));
}

void IPConnection::register_callback(Callback<Identity, uint8_t>,
                                     std::function<void(const Identity &identity, int enumeration_type)> handler) {
    core_->set_handler(std::move(handler));
}

void IPConnection::wait() {
    core_->wait();
}

void IPConnection::unwait() {
    core_->unwait();
}

// Authentication

namespace {

class QuorbDaemon : public Device {
public:
    explicit QuorbDaemon(IPConnection &connection) : Device(base58encode(DAEMON_UID), connection, DEVICE_CLASS) {}

    std::array<uint8_t, 4> get_authentication_nonce() const { return request<std::array<uint8_t, 4>>(1); }
    void authenticate(const std::array<uint8_t, 4> &client_nonce, const std::array<uint8_t, 20> &digest) const {
        request(2, client_nonce, digest);
    }

private:
    static constexpr FunctionInfo FUNCTIONS[] = {
        {1, "get_authentication_nonce", "", "server_nonce:4B", RESPONSE_EXPECTED_ALWAYS_TRUE},
        {2, "authenticate", "client_nonce:4B digest:20B", "", RESPONSE_EXPECTED_TRUE},
    };
    static constexpr DeviceClass DEVICE_CLASS{"QuorbDaemon", 0, "Quorb Daemon", "", {2, 0, 0}, FUNCTIONS, {}, {}, {}};
};

} // namespace

void IPConnection::authenticate(const std::string &secret) {
    if (std::ranges::any_of(secret, [](char character) { return uint8_t(character) > 127; }))
        throw Error(Error::NON_ASCII_CHAR_IN_SECRET, "Authentication secret contains non-ASCII characters");

    std::lock_guard lock(core_->authentication_mutex);
    uint32_t &next_nonce = core_->next_authentication_nonce;
    if (next_nonce == 0)
        next_nonce = QRandomGenerator::system()->generate();

    QuorbDaemon daemon(*this);
    std::array<uint8_t, 4> server_nonce = daemon.get_authentication_nonce();
    uint32_t nonce = next_nonce++;
    std::array<uint8_t, 4> client_nonce{uint8_t(nonce), uint8_t(nonce >> 8), uint8_t(nonce >> 16),
                                        uint8_t(nonce >> 24)};

    QMessageAuthenticationCode code(QCryptographicHash::Sha1, QByteArray::fromStdString(secret));
    for (const auto &part : {server_nonce, client_nonce})
        code.addData(reinterpret_cast<const char *>(part.data()), int(part.size()));
    std::array<uint8_t, 20> digest;
    std::ranges::copy(code.result(), digest.begin());
    try {
        daemon.authenticate(client_nonce, digest);
    } catch (const Error &error) {
        if (error.value == Error::NOT_CONNECTED)
            throw AuthenticationRefused();
        throw;
    }
}

// Module ports

template <class... Arguments>
static Payload request_port(DeviceCore &board, const FunctionInfo &function, const Arguments &...arguments) {
    PayloadWriter writer(function.request);
    (writer.put(arguments), ...);
    return board.request(function, writer.finish());
}

IPConnection::ADCCalibration IPConnection::get_adc_calibration(const Device &board) {
    static constexpr FunctionInfo FUNCTION{250, "get_adc_calibration", "", "offset:h gain:h"};
    Payload answer = request_port(*board.core_, FUNCTION);
    PayloadReader reader(answer, FUNCTION.response);
    auto offset = reader.read<int16_t>();
    return {offset, reader.read<int16_t>()};
}

void IPConnection::adc_calibrate(const Device &board, char port) {
    request_port(*board.core_, {251, "adc_calibrate", "port:c", ""}, port);
}

std::string IPConnection::read_quorblet_uid(const Device &board, char port) {
    static constexpr FunctionInfo FUNCTION{249, "read_quorblet_uid", "port:c", "uid:I"};
    Payload answer = request_port(*board.core_, FUNCTION, port);
    return base58encode(PayloadReader(answer, FUNCTION.response).read<uint32_t>());
}

void IPConnection::write_quorblet_uid(const Device &board, char port, const std::string &uid) {
    request_port(*board.core_, {248, "write_quorblet_uid", "port:c uid:I", ""}, port, base58decode(uid));
}

std::weak_ptr<const void> IPConnection::observe(const Device &device) {
    return device.core_;
}
