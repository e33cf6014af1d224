#include <csignal>
#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <gmock/gmock.h>

#include "bindings/quorblet_ambient_light.h"
#include "simulator/simulator.h"
#include "tests/data_logger/support.h"

using testing::HasSubstr;

namespace {

// A quorbv-logger process with its output in a file.
class Program {
public:
    explicit Program(std::vector<std::string> arguments) {
        arguments.insert(arguments.begin(), LOGGER_PROGRAM);
        std::vector<char *> pointers;
        for (std::string &argument : arguments)
            pointers.push_back(argument.data());
        pointers.push_back(nullptr);
        std::string output = output_path();
        process_ = fork();
        if (process_ == 0) {
            signal(SIGHUP, SIG_DFL); // ignored if the tests run under nohup
            int file = open(output.c_str(), O_CREAT | O_WRONLY | O_APPEND, 0600);
            dup2(file, STDOUT_FILENO);
            dup2(file, STDERR_FILENO);
            execv(pointers[0], pointers.data());
            _exit(1);
        }
    }
    ~Program() {
        if (process_ != 0) {
            kill(process_, SIGKILL);
            wait();
        }
    }

    void send_signal(int signal) { kill(process_, signal); }
    int wait() {
        int status;
        waitpid(std::exchange(process_, 0), &status, 0);
        return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
    }
    std::string output() const { return read_text(output_path()); }
    bool wait_for_output(const std::string &part) const {
        for (int i = 0; i < 400; ++i, std::this_thread::sleep_for(25ms)) {
            if (output().find(part) != std::string::npos)
                return true;
        }
        return false;
    }

private:
    std::string output_path() const { return directory_ / "output"; }

    TemporaryDirectory directory_;
    pid_t process_;
};

TEST(Program, TellsByItsExitStatusWhyItEnded) {
    TemporaryDirectory directory;
    std::string config = directory / "config.json", invalid = directory / "invalid.json";
    write_text(config, make_config(1).dump()); // no daemon listens on port 1
    write_text(invalid, "{}");
    struct Case {
        std::vector<std::string> arguments;
        int status;
        std::string output;
    };
    for (const auto &[arguments, status, output] : {
             Case{{"--version"}, 0, "2."},
             Case{{"--help"}, 0, "config file location"},
             Case{{}, 2, "usage: "},
             Case{{config, config}, 2, "usage: "},
             Case{{"--unknown", config}, 2, "usage: "},
             Case{{"--console-log-level", "loud", config}, 2, "usage: "},
             Case{{directory / "missing.json"}, 214, "CRITICAL - Could not parse config file as JSON: "},
             Case{{invalid}, 214, "CRITICAL - Validation found 4 errors"},
             Case{{config}, 214, "CRITICAL - ERROR[DL-42]: A critical error occur: "},
         }) {
        Program program(arguments);
        EXPECT_EQ(program.wait(), status) << output;
        EXPECT_THAT(program.output(), HasSubstr(output));
    }
    Program quiet({"--console-log-level=none", config});
    EXPECT_EQ(quiet.wait(), 214);
    EXPECT_EQ(quiet.output(), "");
}

// The CSV data is read so slowly that samples are still queued when the signal arrives.
TEST(Program, WritesAllSamplesBeforeItEnds) {
    Simulator simulator;
    std::atomic<int> sampled = 0;
    simulator.plug<QuorbletAmbientLight>("abc").live("get_illuminance", [&] { return int(++sampled); });
    TemporaryDirectory directory;
    std::string config = directory / "config.json", csv = directory / "pipe";
    nlohmann::json tree = make_config(simulator.port());
    tree["devices"] = {make_entry<QuorbletAmbientLight>("abc", {"Illuminance"}, 0.0001)};
    tree["data"]["csv"]["enabled"] = true;
    write_text(config, tree.dump());
    mkfifo(csv.c_str(), 0600);

    Program program({config, "--override-csv-file-name", csv});
    std::ifstream pipe(csv);
    simulator.wait_for([&] { return sampled > 3000; }, 60s); // more than a pipe holds
    program.send_signal(SIGTERM);
    EXPECT_TRUE(program.wait_for_output("Closing Timers and Threads..."));

    std::string line;
    std::getline(pipe, line);
    int rows = 0;
    while (std::getline(pipe, line))
        EXPECT_THAT(line, HasSubstr(";Illuminance;" + std::to_string(++rows) + ";lx/10"));
    EXPECT_EQ(program.wait(), 0);
    EXPECT_EQ(rows, sampled);
}

TEST(Program, EndsWithItsTerminalEvenIfAPipeHasNoReader) {
    Simulator simulator;
    simulator.plug<QuorbletAmbientLight>("abc");
    TemporaryDirectory directory;
    std::string config = directory / "config.json", csv = directory / "pipe";
    nlohmann::json tree = make_config(simulator.port());
    tree["devices"] = {make_entry<QuorbletAmbientLight>("abc", {"Illuminance"}, 0.01)};
    tree["data"]["csv"] = {{"enabled", true}, {"file_name", csv}};
    write_text(config, tree.dump());
    mkfifo(csv.c_str(), 0600);

    Program program({config});
    EXPECT_TRUE(program.wait_for_output("CRITICAL - [Job:CSV-Writer] No program reads from " + csv));
    program.send_signal(SIGHUP);
    EXPECT_EQ(program.wait(), 0);
    EXPECT_THAT(program.output(), HasSubstr("samples were lost"));
}

} // namespace
