#include "simulator/simulator.h"

#include "bindings/uid.h"
#include "simulator/firmware_image.h"

#include <QMessageAuthenticationCode>
#include <random>
#include <set>

namespace {

constexpr uint32_t DAEMON_UID = 1;
constexpr size_t LOG_SIZE = 100'000;

constexpr FunctionInfo BROADCASTS[] = {
    {254, "enumerate", "", "", RESPONSE_EXPECTED_FALSE},
    {128, "disconnect_probe", "", "", RESPONSE_EXPECTED_FALSE},
};
constexpr FunctionInfo DAEMON_FUNCTIONS[] = {
    {1, "get_authentication_nonce", "", "4B", RESPONSE_EXPECTED_ALWAYS_TRUE},
    {2, "authenticate", "client_nonce:4B digest:20B", "", RESPONSE_EXPECTED_TRUE},
};

Bytes make_nonce() {
    std::random_device random;
    uint32_t value = random();
    return {uint8_t(value), uint8_t(value >> 8), uint8_t(value >> 16), uint8_t(value >> 24)};
}

} // namespace

Simulator::Simulator(int port) {
    server_ = loop_.run([&] {
        return std::make_unique<PacketServer>(
            loop_, port, [this](auto &client, auto packet) { receive(client, packet); }, [this] { notify(); });
    });
}

Simulator::~Simulator() {
    loop_.run([&] {
        server_->listen(false);
        server_->close_all();
    });
    loop_.stop();
}

std::string Simulator::list_kinds() {
    std::set<std::string_view> names;
    for (const DeviceClass *kind : device_classes()) {
        if (kind->identifier > 0)
            names.insert(kind->url_part);
    }
    std::string text, line = " ";
    for (std::string_view name : names) {
        if (line.size() + name.size() >= 100)
            text += std::exchange(line, " ") + '\n';
        line.append(" ").append(name);
    }
    return text + line;
}

const DeviceClass &Simulator::find_kind(std::string_view name) {
    for (const DeviceClass *kind : device_classes()) {
        if (kind->url_part == name)
            return *kind;
    }
    throw std::invalid_argument("Unknown device kind " + std::string(name) + ". Known kinds:\n" + list_kinds());
}

SimulatedDevice &Simulator::plug(std::string_view kind, const std::string &uid, const Placement &placement) {
    return plug(find_kind(kind), uid, placement);
}

SimulatedDevice &Simulator::plug(const DeviceClass &kind, const std::string &uid, const Placement &placement) {
    return loop_.run([&]() -> SimulatedDevice & {
        Placement place = placement;
        const auto parent = std::ranges::find_if(
            devices_, [&](const auto &device) { return device->plugged_ && device->uid_ == place.parent; });
        SimulatedDevice *isolator =
            parent != devices_.end() && (*parent)->class_.url_part == "isolator" ? parent->get() : nullptr;
        if (place.position == 0)
            place.position = isolator ? 'z' : find_free_position(kind, place.parent);
        std::unique_ptr<SimulatedDevice> device(new SimulatedDevice(*this, kind, uid, place));
        if (!plugged_.emplace(device->wire_uid_, device.get()).second)
            throw std::invalid_argument("UID " + uid + " is taken");
        devices_.push_back(std::move(device));
        if (isolator) {
            // The isolator reports which module is behind it. The board constantly exchanges messages with that module.
            isolator->live("get_statistics", [isolator, module = devices_.back().get()] {
                if (!module->plugged_)
                    return json{0, 0, 0, ""};
                const double time = isolator->seconds();
                return json{20 * time, 19 * time, module->class_.identifier, module->uid_};
            });
        }
        if (SimulatedDevice *board = find_parent(*devices_.back());
            board && board->rules_.find_function("read_quorblet_uid"))
            board->set("read_quorblet_uid", devices_.back()->wire_uid_, std::string(1, place.position));
        devices_.back()->announce(SimulatedDevice::ENUMERATION_TYPE_CONNECTED);
        return *devices_.back();
    });
}

void Simulator::unplug(const std::string &uid) {
    loop_.run([&] {
        for (SimulatedDevice *device : get_branch(uid)) {
            device->reset();
            device->tickers_.clear();
            device->plugged_ = false;
            plugged_.erase(device->wire_uid_);
            device->announce(SimulatedDevice::ENUMERATION_TYPE_DISCONNECTED);
        }
    });
}

SimulatedDevice &Simulator::device(const std::string &uid) {
    return loop_.run([&]() -> SimulatedDevice & { return *get_branch(uid).back(); });
}

std::vector<SimulatedDevice *> Simulator::devices() {
    std::vector<SimulatedDevice *> devices;
    loop_.run([&] {
        for (const auto &device : devices_) {
            if (device->plugged_)
                devices.push_back(device.get());
        }
    });
    return devices;
}

void Simulator::set_secret(const std::string &secret) {
    loop_.run([&] { secret_ = secret; });
}

std::vector<Request> Simulator::requests() {
    std::vector<Request> requests;
    loop_.run([&] {
        for (const LogEntry &entry : log_)
            requests.push_back(entry.decode());
    });
    return requests;
}

bool Simulator::wait_for(const std::function<bool()> &condition, milliseconds timeout) {
    auto deadline = EventLoop::Clock::now() + timeout;
    for (;;) {
        std::unique_lock lock(change_mutex_);
        size_t seen = changes_;
        lock.unlock();
        if (condition())
            return true;
        lock.lock();
        if (!changed_.wait_until(lock, deadline, [&] { return changes_ != seen; }))
            return false;
    }
}

void Simulator::set_callback_speed(int factor) {
    loop_.run([&] { callback_speed_ = factor; });
}

int Simulator::client_count() {
    return loop_.run([&] { return server_->client_count(); });
}

void Simulator::close_connections() {
    loop_.run([&] { server_->close_all(); });
}

void Simulator::refuse_connections(bool refuse) {
    loop_.run([&] { server_->listen(!refuse); });
}

void Simulator::set_manners(const PacketServer::Manners &manners) {
    loop_.run([&] { server_->set_manners(manners); });
}

void Simulator::send(const Bytes &bytes) {
    loop_.run([&] { server_->send_to_all(bytes); });
}

Request Simulator::LogEntry::decode() const {
    return {time,
            client,
            device ? device->uid_ : "",
            std::string(function->name),
            payload_to_json(arguments, function->request),
            response_expected};
}

void Simulator::receive(PacketServer::Client &client, std::span<const uint8_t> packet) {
    uint32_t uid = packet[0] | packet[1] << 8 | packet[2] << 16 | uint32_t(packet[3]) << 24;
    if (uid == DAEMON_UID)
        return authenticate(client, packet);
    if (!secret_.empty() && !client.authenticated)
        return;
    if (uid != 0) {
        if (auto device = plugged_.find(uid); device != plugged_.end())
            device->second->receive(client, packet);
        return;
    }
    for (const FunctionInfo &function : BROADCASTS) {
        if (function.id == packet[5])
            log({EventLoop::Clock::now(), client.number, nullptr, &function, {}, bool(packet[6] & 8)});
    }
    if (packet[5] == BROADCASTS[0].id) {
        for (auto &device : devices_) {
            if (device->plugged_)
                device->announce(SimulatedDevice::ENUMERATION_TYPE_AVAILABLE);
        }
    }
}

void Simulator::authenticate(PacketServer::Client &client, std::span<const uint8_t> packet) {
    Bytes arguments(packet.begin() + 8, packet.end());
    for (const FunctionInfo &function : DAEMON_FUNCTIONS) {
        if (function.id == packet[5] && arguments.size() == size_t(payload_size(function.request)))
            log({EventLoop::Clock::now(), client.number, nullptr, &function, arguments, bool(packet[6] & 8)});
    }

    Bytes answer(packet.begin(), packet.begin() + 8);
    if (packet[5] == 1) {
        client.nonce = make_nonce();
        answer.insert(answer.end(), client.nonce.begin(), client.nonce.end());
    } else {
        QMessageAuthenticationCode code(QCryptographicHash::Sha1, QByteArray::fromStdString(secret_));
        Bytes nonces = client.nonce;
        nonces.insert(nonces.end(), arguments.begin(),
                      arguments.begin() + std::min<std::ptrdiff_t>(4, std::ssize(arguments)));
        code.addData(reinterpret_cast<const char *>(nonces.data()), int(nonces.size()));
        QByteArray digest = code.result();
        client.authenticated = packet[5] == 2 && !secret_.empty() && client.nonce.size() == 4 &&
                               arguments.size() == 24 &&
                               std::equal(arguments.begin() + 4, arguments.end(), digest.begin(), digest.end(),
                                          [](uint8_t a, char b) { return a == uint8_t(b); });
        client.nonce.clear();
        if (!client.authenticated)
            return server_->close(client);
    }
    answer[4] = uint8_t(answer.size());
    server_->send(client, answer);
}

void Simulator::restart(const SimulatedDevice &device) {
    auto branch = get_branch(device.uid_);
    std::ranges::reverse(branch); // a board restarts before the devices plugged into it
    for (SimulatedDevice *part : branch)
        start_written(*part);
    for (SimulatedDevice *part : branch) {
        part->reset();
        part->announce(SimulatedDevice::ENUMERATION_TYPE_CONNECTED);
    }
}

// A module without its own processor gets its firmware and UID from its board.
void Simulator::start_written(SimulatedDevice &device) {
    SimulatedDevice *parent = find_parent(device);
    const bool by_itself = device.rules_.find_function("read_uid");
    if (!by_itself && !(parent && parent->rules_.find_function("read_quorblet_uid")))
        return;
    const char port = device.placement_.position;
    const auto firmware = FirmwareImage::read(by_itself ? device.flash() : parent->flash(port));
    if (firmware && firmware->identifier == device.identifier())
        device.placement_.firmware = firmware->version;

    const uint32_t uid = by_itself ? device.get("read_uid") : parent->get("read_quorblet_uid", std::string(1, port));
    if (uid == device.wire_uid_ || !plugged_.emplace(uid, &device).second)
        return;
    device.announce(SimulatedDevice::ENUMERATION_TYPE_DISCONNECTED);
    plugged_.erase(device.wire_uid_);
    const std::string old_uid = std::exchange(device.uid_, base58encode(uid));
    device.wire_uid_ = uid;
    for (const auto &other : devices_) {
        if (other->placement_.parent == old_uid)
            other->placement_.parent = device.uid_;
    }
}

SimulatedDevice *Simulator::find_parent(const SimulatedDevice &device) const {
    for (const auto &other : devices_) {
        if (other->plugged_ && other->uid_ == device.placement_.parent)
            return other.get();
    }
    return nullptr;
}

void Simulator::log(LogEntry entry) {
    log_.push_back(std::move(entry));
    ++logged_;
    if (log_.size() > LOG_SIZE)
        log_.pop_front();
    notify();
}

void Simulator::notify() {
    {
        std::lock_guard lock(change_mutex_);
        ++changes_;
    }
    changed_.notify_all();
}

char Simulator::find_free_position(const DeviceClass &kind, const std::string &parent) const {
    if (kind.class_name.starts_with("QuorbHAT"))
        return 'i';
    bool board = !kind.class_name.starts_with("Quorblet");
    char position = !board ? 'a' : parent == "0" ? '0' : '1';
    auto is_here = [&](const auto &device) {
        return device->plugged_ && device->placement_.parent == parent && device->placement_.position == position;
    };
    while (parent != "0" && std::any_of(devices_.begin(), devices_.end(), is_here))
        ++position;
    return position;
}

std::vector<SimulatedDevice *> Simulator::get_branch(const std::string &uid) const {
    std::vector<SimulatedDevice *> branch;
    SimulatedDevice *root = nullptr;
    for (const auto &device : devices_) {
        if (!device->plugged_)
            continue;
        if (device->uid_ == uid)
            root = device.get();
        if (device->placement_.parent == uid) {
            auto children = get_branch(device->uid_);
            branch.insert(branch.end(), children.begin(), children.end());
        }
    }
    if (!root)
        throw std::invalid_argument("No device " + uid);
    branch.push_back(root);
    return branch;
}

void Simulator::send_to_all(std::span<const uint8_t> packet) {
    server_->send_to_all(packet, !secret_.empty());
}
