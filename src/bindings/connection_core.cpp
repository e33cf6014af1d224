#include "bindings/connection_core.h"

#include "bindings/device_core.h"
#include "bindings/uid.h"

#include <algorithm>

// Handlers may take long while devices keep sending. A device that fills the queue is sending without end, so receiving
// is slowed down to the speed of the handlers.
static constexpr size_t QUEUE_LIMIT = 500000;
static constexpr std::chrono::milliseconds QUEUE_PAUSE(100); // limited, since a handler may be waiting for an answer

static constexpr size_t ANNOUNCEMENT_SIZE = payload_size(GET_IDENTITY.response) + sizeof(uint8_t); // enumeration type

static Error not_connected() {
    return Error(Error::NOT_CONNECTED, "Not connected");
}

// An exception in a handler must neither end the callback thread nor prevent the calls of other handlers.
template <class Handler, class... Arguments> static void call(const Handler &handler, const Arguments &...arguments) {
    try {
        handler(arguments...);
    } catch (...) {
        ConnectionCore::report_exception();
    }
}

// Connecting and disconnecting

void ConnectionCore::connect(const std::string &host, int port) {
    Lock lock(mutex_);
    changed_.wait(lock, [this] { return !attempt_ || reconnecting_; }); // another thread may be connecting
    if (link_)
        throw Error(Error::ALREADY_CONNECTED, "Already connected to " + host_ + ":" + std::to_string(port_));
    if (ended_) // called by a handler while the connection is being destroyed
        throw not_connected();
    withdraw_reconnect();
    host_ = host;
    port_ = port;
    open(lock, IPConnection::CONNECT_REASON_REQUEST);
}

// Releases the lock while connecting, so that other threads can cancel the attempt.
void ConnectionCore::open(Lock &lock, int connect_reason) {
    auto socket = std::make_shared<TcpSocket>();
    attempt_ = socket;
    std::string host = host_;
    int port = port_;
    lock.unlock();
    std::error_code error = socket->connect(host, port, timing.connect_time_limit);
    if (!error)
        socket->limit_silence(timing.silence_limit);
    lock.lock();
    if (attempt_ != socket)
        error = std::make_error_code(std::errc::operation_canceled);
    else
        attempt_ = nullptr;
    changed_.notify_all();
    if (error)
        throw std::system_error(error, "Could not connect to " + host + ":" + std::to_string(port));

    if (!callback_thread_.joinable()) {
        callback_thread_ = std::thread(&ConnectionCore::run_callbacks, shared_from_this());
        callback_thread_id_ = callback_thread_.get_id();
    }
    reconnect_after_ = nullptr;
    reconnecting_ = false;
    link_ = std::make_shared<Link>(*this, std::move(socket));
    for (const auto &[uid, device] : devices_)
        device->identity_question_ = {};
    queue_event(IPConnection::CALLBACK_CONNECTED.id, connect_reason);
    try {
        link_->start();
    } catch (const std::system_error &) { // could not start a thread
        report_loss(IPConnection::DISCONNECT_REASON_ERROR);
    }
}

void ConnectionCore::disconnect() {
    Lock lock(mutex_);
    if (!link_ && !attempt_ && !reconnect_after_)
        throw not_connected();
    bool was_connected = link_ || reconnect_after_;
    std::shared_ptr<Link> link = take_link();
    withdraw_reconnect();
    cancel_attempt();
    std::erase_if(queue_, [](const auto &item) { return std::holds_alternative<Packet>(item); });
    drop_packets_ = true;
    if (!was_connected)
        return; // connect() throws instead
    queue_event(IPConnection::CALLBACK_DISCONNECTED.id, IPConnection::DISCONNECT_REASON_REQUEST);
    uint64_t event = events_queued_;
    lock.unlock();
    if (link)
        link->close();
    lock.lock();
    if (!on_callback_thread())
        changed_.wait(lock, [&] { return events_delivered_ >= event || ended_; });
}

void ConnectionCore::end() {
    decltype(queue_) queue;
    decltype(reason_handlers_) reason_handlers;
    std::shared_ptr<EnumerateHandler> enumerate_handler;
    Lock lock(mutex_);
    ended_ = true;
    drop_packets_ = true;
    withdraw_reconnect();
    cancel_attempt();
    std::shared_ptr<Link> link = take_link();
    std::thread callback_thread = std::move(callback_thread_);
    queue.swap(queue_);
    reason_handlers.swap(reason_handlers_);
    enumerate_handler.swap(enumerate_handler_);
    bool in_handler = on_callback_thread();
    queued_.notify_all();
    lock.unlock();

    if (link)
        link->close();
    if (in_handler)
        callback_thread.detach(); // ends after the handler, and keeps this object alive until then
    else if (callback_thread.joinable())
        callback_thread.join();
}

void ConnectionCore::withdraw_reconnect() {
    reconnect_after_ = nullptr;
    if (reconnecting_)
        cancel_attempt();
    reconnecting_ = false;
    changed_.notify_all();
}

void ConnectionCore::cancel_attempt() {
    if (attempt_)
        attempt_->shut_down();
    attempt_ = nullptr;
    changed_.notify_all();
}

void ConnectionCore::lose(Link &link, int reason) {
    Lock lock(mutex_);
    if (link_.get() != &link)
        return; // it was closed on purpose, or its loss has already been reported
    report_loss(reason);
    link.shut_down(); // after the report, or the receiver would report its own reason
}

void ConnectionCore::report_loss(int reason) {
    reconnect_after_ = link_.get();
    queue_event(IPConnection::CALLBACK_DISCONNECTED.id, reason, take_link());
}

// Takes link_, and fails a pending authentication request, which the daemon won't answer on another link.
std::shared_ptr<Link> ConnectionCore::take_link() {
    if (auto daemon = devices_.find(DAEMON_UID); daemon != devices_.end())
        daemon->second->lose_answer();
    return std::move(link_);
}

int ConnectionCore::get_connection_state() const {
    Lock lock(mutex_);
    return link_           ? IPConnection::CONNECTION_STATE_CONNECTED
           : reconnecting_ ? IPConnection::CONNECTION_STATE_PENDING
                           : IPConnection::CONNECTION_STATE_DISCONNECTED;
}

void ConnectionCore::set_auto_reconnect(bool auto_reconnect) {
    Lock lock(mutex_);
    auto_reconnect_ = auto_reconnect;
    if (!auto_reconnect)
        withdraw_reconnect();
}

bool ConnectionCore::get_auto_reconnect() const {
    Lock lock(mutex_);
    return auto_reconnect_;
}

void ConnectionCore::wait() {
    Lock lock(mutex_);
    changed_.wait(lock, [this] { return permits_ > 0; });
    --permits_;
}

void ConnectionCore::unwait() {
    std::lock_guard lock(mutex_);
    ++permits_;
    changed_.notify_all();
}

// Requests and answers

static void check_answer(const FunctionInfo &function, int error_code, int size) {
    std::string name = std::to_string(function.id);
    int expected = payload_size(function.response);
    if (error_code == 1)
        throw Error(Error::INVALID_PARAMETER, "Got invalid parameter for function " + name);
    if (error_code == 2)
        throw Error(Error::NOT_SUPPORTED, "Function " + name + " is not supported");
    if (error_code != 0)
        throw Error(Error::UNKNOWN_ERROR_CODE, "Function " + name + " returned an unknown error");
    if (size != expected)
        throw Error(Error::WRONG_RESPONSE_LENGTH,
                    "Expected response of " + std::to_string(PACKET_HEADER_SIZE + expected) + " byte for function ID " +
                        name + ", got " + std::to_string(PACKET_HEADER_SIZE + size) + " byte instead");
}

void ConnectionCore::set_timeout(double seconds) {
    if (!(seconds >= 0))
        throw std::invalid_argument("Timeout cannot be negative");
    Lock lock(mutex_);
    timeout_ = seconds;
}

double ConnectionCore::get_timeout() const {
    Lock lock(mutex_);
    return timeout_;
}

bool ConnectionCore::send(std::span<const uint8_t> packet) {
    Lock lock(mutex_);
    std::shared_ptr<Link> link = link_;
    lock.unlock();
    return link && link->send(packet);
}

void ConnectionCore::broadcast(int function_id) {
    if (!send(create_packet_header(BROADCAST_UID, PACKET_HEADER_SIZE, function_id, next_sequence_number(), false)))
        throw not_connected();
}

Payload ConnectionCore::request(DeviceCore &device, const FunctionInfo &function, std::span<const uint8_t> payload,
                                bool response_expected) {
    std::unique_lock turn(device.request_mutex_, std::defer_lock);
    if (response_expected)
        turn.lock();

    int sequence_number = next_sequence_number();
    std::array<uint8_t, PACKET_HEADER_SIZE + Payload::MAXIMUM_SIZE> buffer;
    std::span packet(buffer.data(), PACKET_HEADER_SIZE + payload.size());
    std::ranges::copy(create_packet_header(device.uid, packet.size(), function.id, sequence_number, response_expected),
                      packet.begin());
    std::ranges::copy(payload, packet.begin() + PACKET_HEADER_SIZE);
    if (!response_expected) {
        if (!send(packet))
            throw not_connected();
        return {};
    }

    DeviceCore::PendingRequest pending{function.id, sequence_number};
    Lock lock(mutex_);
    device.check_not_replaced(); // the device may have been replaced while this call waited
    device.pending_request_ = &pending;
    lock.unlock();
    bool sent = send(packet);
    lock.lock();
    if (sent)
        pending.answered.wait_for(lock, capped_timeout(),
                                  [&] { return pending.has_answer || pending.is_lost || device.replaced; });
    device.pending_request_ = nullptr;
    lock.unlock();
    if (!sent || pending.is_lost)
        throw not_connected();
    if (!pending.has_answer) {
        device.check_not_replaced();
        throw Error(Error::TIMEOUT,
                    "Did not receive response for function " + std::to_string(function.id) + " in time");
    }
    check_answer(function, pending.error_code, pending.answer.size);
    return pending.answer;
}

bool ConnectionCore::route(const Link &link, std::span<const uint8_t> &bytes) {
    Lock lock(mutex_);
    while (bytes.size() >= PACKET_HEADER_SIZE) {
        size_t length = get_length_from_data(bytes);
        if (length < PACKET_HEADER_SIZE)
            return false;
        if (length > bytes.size())
            break;
        if (queue_.size() >= QUEUE_LIMIT)
            changed_.wait_for(lock, QUEUE_PAUSE, [&] { return queue_.size() < QUEUE_LIMIT || link_.get() != &link; });
        if (link_.get() == &link)
            route_packet(bytes.first(length));
        bytes = bytes.subspan(length);
    }
    return true;
}

// The daemon announces devices, too, so the UID in the packet's header may be another one.
void ConnectionCore::count_start(std::span<const uint8_t> announcement) {
    if (announcement.size() != ANNOUNCEMENT_SIZE || announcement.back() != IPConnection::ENUMERATION_TYPE_CONNECTED)
        return;
    const auto identity = PayloadReader(announcement, GET_IDENTITY.response).read<Identity>();
    for (auto &[uid, device] : devices_) {
        if (base58encode(uid) == identity.uid)
            ++device->start_count;
    }
}

void ConnectionCore::route_packet(std::span<const uint8_t> packet) {
    int function_id = get_function_id_from_data(packet);
    int sequence_number = get_sequence_number_from_data(packet);
    if (sequence_number == 0 && function_id == IPConnection::CALLBACK_ENUMERATE.id) {
        count_start(packet.subspan(PACKET_HEADER_SIZE));
        if (enumerate_handler_)
            queue_packet(packet);
        return;
    }
    auto device = devices_.find(get_uid_from_data(packet));
    if (device == devices_.end())
        return;
    if (sequence_number == 0 ? device->second->handles(function_id) : device->second->answers_identity_question(packet))
        queue_packet(packet);
    if (sequence_number != 0)
        device->second->take_answer(packet);
}

// Devices

void ConnectionCore::add_device(DeviceCore &device) {
    Lock lock(mutex_);
    DeviceCore *&newest = devices_[device.uid];
    if (newest)
        newest->replace();
    newest = &device;
}

void ConnectionCore::remove_device(DeviceCore &device) {
    Lock lock(mutex_);
    auto newest = devices_.find(device.uid);
    if (newest != devices_.end() && newest->second == &device)
        devices_.erase(newest);
}

void ConnectionCore::set_handler(DeviceCore &device, int callback_id, PayloadHandler handler, size_t payload_size) {
    std::shared_ptr<const DeviceCore::Handler> previous; // destroyed after the lock is released
    Lock lock(mutex_);
    if (auto found = device.handlers_.find(callback_id); found != device.handlers_.end()) {
        previous = std::move(found->second);
        device.handlers_.erase(found);
    }
    if (handler)
        device.handlers_[callback_id].reset(new DeviceCore::Handler{std::move(handler), payload_size});
}

std::shared_ptr<const ConnectionCore::PayloadHandler> ConnectionCore::find_handler(const DeviceCore &device,
                                                                                   int callback_id) const {
    Lock lock(mutex_);
    auto found = device.handlers_.find(callback_id);
    return found == device.handlers_.end() ? nullptr
                                           : std::shared_ptr<const PayloadHandler>(found->second, &found->second->call);
}

void ConnectionCore::clear_handlers(DeviceCore &device) {
    decltype(device.handlers_) handlers; // destroyed after the lock is released
    Lock lock(mutex_);
    handlers.swap(device.handlers_);
    if (!on_callback_thread())
        changed_.wait(lock, [&] { return running_device_ != &device; });
}

// Callbacks

void ConnectionCore::set_handler(int callback_id, ReasonHandler handler) {
    auto entry = handler ? std::make_shared<ReasonHandler>(std::move(handler)) : nullptr;
    std::lock_guard lock(mutex_);
    reason_handlers_.at(size_t(callback_id)).swap(entry);
}

void ConnectionCore::set_handler(EnumerateHandler handler) {
    auto entry = handler ? std::make_shared<EnumerateHandler>(std::move(handler)) : nullptr;
    std::lock_guard lock(mutex_);
    enumerate_handler_.swap(entry);
}

void ConnectionCore::queue_event(int callback_id, int reason, std::shared_ptr<Link> lost_link) {
    queue_.emplace_back(Event{callback_id, reason, std::move(lost_link)});
    ++events_queued_;
    queued_.notify_one();
}

void ConnectionCore::queue_packet(std::span<const uint8_t> packet) {
    if (packet.size() > sizeof(Packet::bytes))
        return;
    std::ranges::copy(packet, std::get<Packet>(queue_.emplace_back(std::in_place_type<Packet>)).bytes.begin());
    queued_.notify_one();
}

void ConnectionCore::run_callbacks() {
    pthread_setname_np(pthread_self(), "Callback-Proces"); // thread names are limited to 15 bytes

    decltype(queue_) batch; // swapped with the queue, so that both keep their capacity
    Lock lock(mutex_);
    while (!ended_) {
        queued_.wait(lock, [this] { return !queue_.empty() || ended_; });
        batch.swap(queue_);
        if (batch.size() >= QUEUE_LIMIT)
            changed_.notify_all();
        drop_packets_ = false;
        lock.unlock();
        for (const auto &item : batch)
            std::visit([this](const auto &item) { deliver(item); }, item);
        batch.clear();
        lock.lock();
    }
}

void ConnectionCore::deliver(const Event &event) {
    if (event.lost_link)
        event.lost_link->close();
    Lock lock(mutex_);
    if (event.lost_link)
        changed_.wait_for(lock, timing.pause, [this] { return ended_; });
    std::shared_ptr<ReasonHandler> handler = reason_handlers_[size_t(event.callback_id)];
    lock.unlock();
    if (handler)
        call(*handler, event.reason);
    handler.reset(); // not under the lock: it may own devices, whose destructors lock the mutex

    if (event.lost_link)
        reconnect(*event.lost_link);
    lock.lock();
    ++events_delivered_;
    changed_.notify_all();
}

void ConnectionCore::reconnect(const Link &lost_link) {
    Lock lock(mutex_);
    if (reconnect_after_ != &lost_link)
        return;
    reconnecting_ = auto_reconnect_;
    if (!auto_reconnect_)
        reconnect_after_ = nullptr;
    while (reconnect_after_ == &lost_link) {
        try {
            return open(lock, IPConnection::CONNECT_REASON_AUTO_RECONNECT);
        } catch (const std::exception &) {
            changed_.wait_for(lock, timing.pause, [&] { return reconnect_after_ != &lost_link; });
        }
    }
}

void ConnectionCore::deliver(const Packet &packet) {
    if (get_function_id_from_data(packet) == IPConnection::CALLBACK_ENUMERATE.id)
        deliver_enumerate(std::span<const uint8_t>(packet).subspan(PACKET_HEADER_SIZE));
    else
        deliver_to_device(packet);
}

void ConnectionCore::deliver_enumerate(std::span<const uint8_t> payload) {
    Lock lock(mutex_);
    std::shared_ptr<EnumerateHandler> handler = enumerate_handler_;
    if (drop_packets_ || !handler || payload.size() != ANNOUNCEMENT_SIZE)
        return;
    lock.unlock();
    call(*handler, PayloadReader(payload, GET_IDENTITY.response).read<Identity>(), payload.back());
}

void ConnectionCore::deliver_to_device(const Packet &packet) {
    std::shared_ptr<DeviceCore> device; // destroyed after the lock is released: its destructor locks the mutex
    Lock lock(mutex_);
    auto newest = devices_.find(get_uid_from_data(packet));
    if (drop_packets_ || newest == devices_.end())
        return;
    device = newest->second->weak_from_this().lock();
    if (!device)
        return;
    bool is_callback = get_sequence_number_from_data(packet) == 0;
    if (!is_callback)
        device->take_identity(packet);
    if (!device->is_identified()) {
        if (is_callback)
            hold_back(*device, packet, lock);
        return;
    }
    std::vector<Packet> earlier = std::exchange(device->identity_question_.callbacks, {});
    lock.unlock();
    for (const Packet &callback : earlier)
        call_handlers(*device, callback);
    if (is_callback)
        call_handlers(*device, packet);
}

// Keeps the callback until the device is identified, and asks for its identity without blocking other callbacks.
void ConnectionCore::hold_back(DeviceCore &device, const Packet &callback, Lock &lock) {
    auto &question = device.identity_question_;
    auto now = std::chrono::steady_clock::now();
    bool ask = question.sequence_number == 0 || now >= question.deadline;
    if (ask)
        question = {
            next_sequence_number(), now + std::chrono::duration_cast<std::chrono::nanoseconds>(capped_timeout()), {}};
    if (question.callbacks.size() < QUEUE_LIMIT)
        question.callbacks.push_back(callback);
    auto packet = create_packet_header(device.uid, PACKET_HEADER_SIZE, Device::FUNCTION_GET_IDENTITY,
                                       question.sequence_number, true);
    lock.unlock();
    if (ask)
        send(packet);
}

void ConnectionCore::call_handlers(DeviceCore &device, const Packet &packet) {
    if (!device.is_valid())
        return;
    int function_id = get_function_id_from_data(packet);
    std::span<const uint8_t> payload = std::span<const uint8_t>(packet).subspan(PACKET_HEADER_SIZE);
    for (int callback_id : {-function_id, function_id}) {
        Lock lock(mutex_);
        auto found = device.handlers_.find(callback_id);
        if (drop_packets_ || found == device.handlers_.end() || found->second->payload_size != payload.size())
            continue;
        std::shared_ptr<const DeviceCore::Handler> handler = found->second;
        running_device_ = &device;
        lock.unlock();
        call(handler->call, payload);
        handler.reset(); // has to be destroyed before clear_handlers() returns
        lock.lock();
        running_device_ = nullptr;
        changed_.notify_all();
    }
}
