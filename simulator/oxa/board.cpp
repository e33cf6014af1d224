#include "simulator/oxa/board.h"

#include "simulator/daemon_behaviour.h"
#include "simulator/oxa/computer.h"

#include <fstream>
#include <mutex>

namespace simulated_oxa {

namespace {

struct Boards {
    std::mutex mutex;
    std::map<const SimulatedDevice *, Board *> by_device;
};

Boards &boards() {
    static Boards all;
    return all;
}

} // namespace

class BoardPlug {
public:
    static void plug(SimulatedDevice &device, Simulator &simulator) {
        std::shared_ptr<Board> board(new Board(device, simulator));
        device.on("get_identity", [board] {}); // keeps the board as long as the device
    }
};

static const DaemonBehaviour oxa("oxa", BoardPlug::plug);

Board::Board(SimulatedDevice &device, Simulator &simulator) : computer_(new Computer(device, simulator)) {
    std::lock_guard lock(boards().mutex);
    boards().by_device[&device] = this;
}

Board::~Board() {
    std::lock_guard lock(boards().mutex);
    boards().by_device.erase(&computer_->device);
}

Board &Board::of(const SimulatedDevice &device) {
    std::lock_guard lock(boards().mutex);
    auto found = boards().by_device.find(&device);
    if (found == boards().by_device.end())
        throw std::invalid_argument(device.uid() + " is no OXA Quorb");
    return *found->second;
}

SimulatedDevice &Board::device() {
    return computer_->device;
}

const std::filesystem::path &Board::folder() const {
    return computer_->files.root();
}

void Board::write_file(const std::string &path, const std::string &content, int permissions) {
    computer_->run([&] { computer_->files.put(path, content, permissions); });
}

std::string Board::read_file(const std::string &path) {
    return computer_->run([&] {
        std::ifstream file(computer_->files.find(path), std::ios::binary);
        if (!file)
            throw std::runtime_error("The board has no file " + path);
        return std::string(std::istreambuf_iterator<char>(file), {});
    });
}

void Board::set_free_space(int64_t bytes) {
    computer_->run([&] { computer_->files.set_free_space(bytes); });
}

void Board::set_read_pause(milliseconds pause) {
    computer_->run([&] { computer_->files.set_read_pause(pause); });
}

void Board::set_run(const std::string &name, const CannedRun &run) {
    computer_->run([&] { computer_->processes.set_run(name, {}, run); });
}

void Board::set_run(const std::string &name, const std::vector<std::string> &arguments, const CannedRun &run) {
    computer_->run([&] { computer_->processes.set_run(name, arguments, run); });
}

void Board::fail(const std::string &function, const Trouble &trouble, int number) {
    computer_->run([&] { computer_->functions.fail(function, trouble, number); });
}

void Board::start_by_cron(const std::string &program) {
    computer_->run([&] { computer_->programs.start_by_cron(program); });
}

void Board::set_last_run(const std::string &program, int state, int exit_code) {
    computer_->run([&] { computer_->programs.set_last_run(program, state, exit_code); });
}

void Board::restart_daemon() {
    computer_->run([&] { computer_->restart_daemon(); });
}

void Board::reboot() {
    computer_->run([&] { computer_->reboot(); });
}

std::vector<LiveObject> Board::objects() {
    return computer_->run([&] {
        std::vector<LiveObject> objects;
        for (const AnyObject &object : computer_->objects.objects())
            objects.push_back(
                {object->id, object->type(), object->text(), computer_->objects.count_references(object->id)});
        return objects;
    });
}

int Board::references() {
    int count = 0;
    for (const LiveObject &object : objects())
        count += object.references;
    return count;
}

int Board::sessions() {
    return computer_->run([&] { return computer_->objects.count_sessions(); });
}

std::vector<Call> Board::calls(const std::string &function) {
    return computer_->run([&] { return computer_->functions.calls(function); });
}

bool Board::wait_for(const std::function<bool()> &condition, milliseconds timeout) {
    const auto deadline = EventLoop::Clock::now() + timeout;
    while (!condition()) {
        if (EventLoop::Clock::now() > deadline)
            return false;
        std::this_thread::sleep_for(2ms);
    }
    return true;
}

} // namespace simulated_oxa
