#include "bindings/uid.h"
#include "simulator/samba_board.h"
#include "simulator/simulator.h"

#include <charconv>
#include <iostream>
#include <optional>

namespace {

constexpr std::string_view HELP = R"(Usage: quorbd-simulator [--port PORT] [--samba-board CHIP] [KIND...]

Stands in for the device daemon: clients find a stack of simulated devices on this port (4223 unless given). KINDs are
names such as temperature_v2; without any there is a stack of a dozen kinds. Modules fill the ports of the boards before
them, and a Master is added where one is missing.

--samba-board adds a main board in its bootloader, whose firmware is written through a serial port. It prints what makes
the viewer list this port: put that into the file serial_ports.ini beside the viewer. After a restart the board is in its
bootloader again.

Commands come from standard input, one JSON object a line, and are answered by one:
  {"command": "set", "uid": "T1", "function": "get_temperature", "value": 2500}
  {"command": "get", "uid": "T1", "function": "get_temperature"}
  {"command": "set", "uid": "M1", "function": "get_extension_type", "arguments": 0, "value": 5}
  {"command": "callback", "uid": "T1", "name": "CALLBACK_TEMPERATURE", "values": 2600}
  {"command": "plug", "kind": "temperature_v2", "uid": "T2", "parent": "M1", "position": "d"}
  {"command": "unplug", "uid": "T2"}
  {"command": "list"}
)";

constexpr std::string_view DEFAULT_KINDS[] = {
    "master", "ambient_light_v3", "temperature_v2",  "humidity_v2", "accelerometer_v2",
    "master", "air_quality",      "sound_intensity", "dual_button", "dual_button_v2",
    "master", "thermocouple_v2",  "uv_light_v2",     "co2_v2",
};

// Puts devices together as people do: boards on top of each other, modules into the ports of the last one.
class Builder {
public:
    explicit Builder(Simulator &simulator) : simulator_(simulator) {}

    void add(std::string_view name) {
        const DeviceClass &kind = Simulator::find_kind(name);
        if (!kind.class_name.starts_with("Quorblet"))
            return add_board(kind);
        if (free_ports_.empty())
            add_board(Simulator::find_kind("master"));
        // The module in port b of the second board is "b2".
        simulator_.plug(kind, free_ports_.front() + number_, {.parent = board_, .position = free_ports_.front()});
        free_ports_.erase(0, 1);
    }

private:
    void add_board(const DeviceClass &kind) {
        bool hat = kind.class_name.starts_with("QuorbHAT");
        if (hat || position_ > '8')
            position_ = '0';
        bool bottom = hat || position_ == '0';
        number_ = base58encode(boards_++);
        board_ = "M" + number_;
        if (bottom)
            stack_ = board_;
        simulator_.plug(kind, board_, {.parent = bottom ? "0" : stack_, .position = hat ? 'i' : position_});
        if (!hat)
            ++position_;
        free_ports_ = hat ? "abcdefgh" : "abcd";
    }

    Simulator &simulator_;
    uint64_t boards_ = 0;
    std::string number_, board_, stack_;
    char position_ = '0';
    std::string free_ports_;
};

json list(Simulator &simulator) {
    json devices = json::array();
    for (SimulatedDevice *device : simulator.devices()) {
        json identity = device->get("get_identity");
        devices.push_back({{"uid", device->uid()},
                           {"kind", device->device_class().url_part},
                           {"parent", identity["connected_uid"]},
                           {"position", identity["position"]}});
    }
    return devices;
}

json execute(Simulator &simulator, const json &command) {
    std::string name = command.at("command");
    if (name == "list")
        return list(simulator);
    std::string uid = command.at("uid");
    if (name == "plug") {
        Placement placement{.parent = command.value("parent", "0")};
        placement.position = command.value("position", std::string(1, '\0')).at(0);
        placement.firmware = command.value("firmware", placement.firmware);
        simulator.plug(command.at("kind").get<std::string>(), uid, placement);
    } else if (name == "unplug") {
        simulator.unplug(uid);
    } else if (name == "callback") {
        simulator.device(uid).callback(command.at("name").get<std::string>(), command.value("values", json::array()));
    } else if (name == "set") {
        simulator.device(uid).set(command.at("function").get<std::string>(), command.at("value"),
                                  command.value("arguments", json()));
    } else if (name == "get") {
        return simulator.device(uid).get(command.at("function").get<std::string>(), command.value("arguments", json()));
    } else {
        throw std::invalid_argument("There is no command " + name);
    }
    return "ok";
}

bool is_port(std::string_view text, int &port) {
    auto [end, error] = std::from_chars(text.begin(), text.end(), port);
    return error == std::errc() && end == text.end() && port >= 0 && port <= 65535;
}

void introduce(SambaBoard &board) {
    const std::string name(board.use([](FlashChip &chip) { return chip.kind.name; }));
    std::cerr << "[Simulated " << name << "]\nPath = " << board.port()
              << "\nVendor = 03EB\nProduct = 6124\nDescription = Simulated " << name << std::endl;
}

void run_commands(Simulator &simulator) {
    for (std::string line; std::getline(std::cin, line);) {
        json answer;
        try {
            answer = execute(simulator, json::parse(line));
        } catch (const std::exception &error) {
            answer = {{"error", error.what()}};
        }
        // Texts from devices need not be UTF-8.
        std::cout << answer.dump(-1, ' ', false, json::error_handler_t::replace) << std::endl;
    }
}

} // namespace

int main(int argc, char **argv) {
    std::vector<std::string_view> arguments(argv + 1, argv + argc), kinds;
    try {
        int port = 4223;
        std::optional<SambaBoard> board;
        for (size_t i = 0; i < arguments.size(); ++i) {
            if (arguments[i] == "--help") {
                std::cout << HELP << "\nKinds:\n"
                          << Simulator::list_kinds() << "\n\nChips: " << FlashChip::list_kinds() << '\n';
                return 0;
            }
            if (arguments[i] == "--samba-board")
                board.emplace(FlashChip::find_kind(++i < arguments.size() ? arguments[i] : ""),
                              SambaBoard::Reset::returns);
            else if (arguments[i] != "--port")
                kinds.push_back(arguments[i]);
            else if (++i == arguments.size() || !is_port(arguments[i], port))
                throw std::invalid_argument("--port needs a number up to 65535");
        }

        Simulator simulator(port);
        Builder builder(simulator);
        const bool is_default = kinds.empty();
        if (is_default)
            kinds.assign(std::begin(DEFAULT_KINDS), std::end(DEFAULT_KINDS));
        for (std::string_view kind : kinds)
            builder.add(kind);
        if (is_default) { // a WIFI 2.0 and an Ethernet extension on top
            simulator.devices().front()->set("get_extension_type", 5, 0);
            simulator.devices().front()->set("get_extension_type", 4, 1);
        }
        std::cerr << "Simulating " << simulator.devices().size() << " devices on port " << simulator.port()
                  << std::endl;
        if (board)
            introduce(*board);
        run_commands(simulator);
        std::this_thread::sleep_until(std::chrono::system_clock::time_point::max()); // without commands, until a signal
    } catch (const std::exception &error) {
        std::cerr << "quorbd-simulator: " << error.what() << std::endl;
        return 1;
    }
}
