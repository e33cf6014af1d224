#include "bindings/uid.h"
#include "simulator/oxa/board.h"
#include "simulator/published_updates.h"
#include "simulator/samba_board.h"
#include "simulator/simulator.h"

#include <charconv>
#include <csignal>
#include <iostream>
#include <optional>
#include <poll.h>
#include <sys/signalfd.h>
#include <unistd.h>

namespace {

constexpr std::string_view HELP =
    R"(Usage: quorbd-simulator [OPTION...] [KIND...]

Simulates the device daemon with a stack of devices. KINDs are names such as temperature_v2, see the list below. Modules
are plugged into the ports of the board before them, and a Master is added if there is no free port. Without any KIND, a
default stack shows a dozen kinds.

The boards have the UIDs M1, M2 and so on. "b1" is the module in port b of M1.

Options:
  --port PORT          listens on this port instead of 4223. 0 picks a free one.
  --samba-board CHIP   adds a main board in its bootloader, to try out flashing. The viewer lists its serial port if the
                       printed lines are in the file serial_ports.ini beside the viewer. After each restart, the board
                       is in its bootloader again.
  --updates PORT       also simulates the manufacturer's download server, which has a newer firmware for each simulated
                       device. The viewer uses it if the printed line replaces the line "DownloadServer = ..." in the
                       file addresses.ini beside the viewer.

Commands are read from standard input, one JSON object per line, and answered with one line each. These work with the
default stack:
  {"command": "set", "uid": "b1", "function": "get_temperature", "value": 2500}
  {"command": "get", "uid": "b1", "function": "get_temperature"}
  {"command": "set", "uid": "M1", "function": "get_extension_type", "arguments": 0, "value": 5}
  {"command": "callback", "uid": "b1", "name": "CALLBACK_TEMPERATURE", "values": 2600}
  {"command": "plug", "kind": "temperature_v2", "uid": "T2", "parent": "M3", "position": "d"}
  {"command": "unplug", "uid": "T2"}
  {"command": "list"}

An OXA Quorb is a small computer that really runs scripts and programs. Its disk is a folder, whose path is printed. Its
own commands let a program end with the given result without running it, let a request fail, restart its daemon, reboot
it, and list its objects and the latest requests:
  {"command": "run", "uid": "M4", "name": "walk.py", "exit_code": 3, "output": "", "errors": "no such folder"}
  {"command": "fail", "uid": "M4", "function": "open_file", "error_code": 121, "about": "/etc/quorbd.conf"}
  {"command": "restart_daemon", "uid": "M4"}
  {"command": "reboot", "uid": "M4"}
  {"command": "objects", "uid": "M4"}
  {"command": "calls", "uid": "M4"}
)";

constexpr std::string_view DEFAULT_KINDS[] = {
    "master", "ambient_light_v3", "temperature_v2",  "humidity_v2",    "accelerometer_v2",
    "master", "air_quality",      "sound_intensity", "dual_button_v2", "dual_relay",
    "master", "thermocouple_v2",  "uv_light_v2",     "lcd_20x4",       "oxa",
};

// Assembles devices like a user: stacks boards on top of each other, and plugs modules into the ports of the last one.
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
        if (hat || kind.url_part == "oxa" || position_ > '8')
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

// Returns nothing if command isn't specific to an OXA Quorb.
std::optional<json> execute(simulated_oxa::Board &board, const json &command) {
    const std::string name = command.at("command");
    json answer = json::array();
    if (name == "objects") {
        for (const auto &[id, type, text, references] : board.objects())
            answer.push_back({{"id", id}, {"type", type}, {"text", text}, {"references", references}});
        return answer;
    }
    if (name == "calls") {
        for (const auto &[function, arguments] : board.calls())
            answer.push_back({{"function", function}, {"arguments", arguments}});
        return answer;
    }
    if (name == "run")
        board.set_run(command.at("name"), {.exit_code = command.value("exit_code", 0),
                                           .output = command.value("output", ""),
                                           .errors = command.value("errors", "")});
    else if (name == "fail")
        board.fail(command.at("function"),
                   {.error_code = command.at("error_code"), .about = command.value("about", "")});
    else if (name == "restart_daemon")
        board.restart_daemon();
    else if (name == "reboot")
        board.reboot();
    else
        return {};
    return "ok";
}

json execute(Simulator &simulator, const json &command) {
    std::string name = command.at("command");
    if (name == "list")
        return list(simulator);
    std::string uid = command.at("uid");
    if (name != "plug" && simulator.device(uid).device_class().url_part == "oxa") {
        if (auto answer = execute(simulated_oxa::Board::of(simulator.device(uid)), command))
            return *answer;
    }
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
        throw std::invalid_argument("Unknown command " + name);
    }
    return "ok";
}

// Returns the number after the option, and advances option to it.
int parse_port(const std::vector<std::string_view> &arguments, size_t &option) {
    const std::string_view text = option + 1 < arguments.size() ? arguments[option + 1] : "";
    int port = -1;
    auto [end, error] = std::from_chars(text.begin(), text.end(), port);
    if (error != std::errc() || end != text.end() || port < 0 || port > 65535)
        throw std::invalid_argument(std::string(arguments[option]) + " needs a number up to 65535");
    ++option;
    return port;
}

void introduce(SambaBoard &board) {
    const std::string name(board.use([](FlashChip &chip) { return chip.kind.name; }));
    std::cerr << "[Simulated " << name << "]\nPath = " << board.port()
              << "\nVendor = 03EB\nProduct = 6124\nDescription = Simulated " << name << std::endl;
}

void run_command(Simulator &simulator, const std::string &line) {
    json answer;
    try {
        answer = execute(simulator, json::parse(line));
    } catch (const std::exception &error) {
        answer = {{"error", error.what()}};
    }
    // Strings from devices need not be valid UTF-8.
    std::cout << answer.dump(-1, ' ', false, json::error_handler_t::replace) << std::endl;
}

// Runs the commands from standard input until a signal arrives.
void run_commands(Simulator &simulator, int signals) {
    pollfd sources[] = {{signals, POLLIN, 0}, {STDIN_FILENO, POLLIN, 0}};
    std::string input;
    while (::poll(sources, 2, -1) > 0 && !sources[0].revents) {
        char chunk[4096];
        const ssize_t size = ::read(STDIN_FILENO, chunk, sizeof chunk);
        if (size <= 0)
            sources[1].fd = -1; // end of input
        input.append(chunk, size_t(std::max<ssize_t>(size, 0)));
        for (size_t end; (end = input.find('\n')) != std::string::npos; input.erase(0, end + 1))
            run_command(simulator, input.substr(0, end));
    }
}

// Returns a file descriptor that receives the signals that end the program, so that it can clean up first.
int catch_signals() {
    sigset_t signals;
    sigemptyset(&signals);
    for (int signal : {SIGINT, SIGTERM, SIGHUP})
        sigaddset(&signals, signal);
    sigprocmask(SIG_BLOCK, &signals, nullptr);
    return ::signalfd(-1, &signals, SFD_CLOEXEC);
}

} // namespace

int main(int argc, char **argv) {
    std::vector<std::string_view> arguments(argv + 1, argv + argc), kinds;
    try {
        int port = 4223;
        std::optional<SambaBoard> board;
        std::optional<int> updates_port;
        for (size_t i = 0; i < arguments.size(); ++i) {
            if (arguments[i] == "--help") {
                std::cout << HELP << "\nKinds:\n"
                          << Simulator::list_kinds() << "\n\nChips: " << FlashChip::list_kinds() << '\n';
                return 0;
            }
            if (arguments[i] == "--samba-board")
                board.emplace(FlashChip::find_kind(++i < arguments.size() ? arguments[i] : ""),
                              SambaBoard::Reset::returns);
            else if (arguments[i] == "--port")
                port = parse_port(arguments, i);
            else if (arguments[i] == "--updates")
                updates_port = parse_port(arguments, i);
            else
                kinds.push_back(arguments[i]);
        }

        const int signals = catch_signals();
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
        for (SimulatedDevice *device : simulator.devices()) {
            if (device->device_class().url_part == "oxa")
                std::cerr << "The disk of OXA Quorb " << device->uid() << " is "
                          << simulated_oxa::Board::of(*device).folder().native() << std::endl;
        }
        if (board)
            introduce(*board);
        std::optional<DownloadServer> updates;
        if (updates_port) {
            updates.emplace(*updates_port);
            publish_updates(*updates, simulator);
            std::cerr << "DownloadServer = " << updates->address() << std::endl;
        }
        run_commands(simulator, signals);
    } catch (const std::exception &error) {
        std::cerr << "quorbd-simulator: " << error.what() << std::endl;
        return 1;
    }
}
