#include "oxa/board/script_runner.h"

#include <gmock/gmock.h>

#include <future>

#include <zlib.h>

#include <QtTest>

#include "core/job.h"
#include "tests/oxa/board/board_client.h"

using namespace oxa;
using simulated_oxa::CannedRun;
using testing::IsEmpty;
using testing::SizeIs;

static const QString NAME = "restart_quorbd";
static const std::string FILE_NAME = "restart_quorbd.sh", PLACE = "/usr/local/scripts/restart_quorbd.sh";

namespace {

class Scripts : public testing::Test {
protected:
    ~Scripts() override { wait_for_jobs(); }

    std::string failure_with(const CannedRun &run, const ScriptOptions &options = {}) {
        client.board.set_run(FILE_NAME, run);
        return failure_of([&] { scripts.run(NAME, {}, options); });
    }
    int count_uploads() {
        int uploads = 0;
        for (const auto &call : client.board.calls("open_file"))
            uploads += call.arguments["name_string_id"] == PLACE;
        return uploads;
    }

    BoardClient client;
    const ScriptRunner scripts{client.session};
};

} // namespace

TEST_F(Scripts, RunWithArgumentsAndOptions) {
    client.board.set_run(FILE_NAME, {"a", "b c"}, {.output = "größer", .errors = "hm"});
    EXPECT_EQ(scripts.run(NAME, {"a", "b c"}), "größer");
    const auto start = client.board.calls("spawn_process").at(0).arguments;
    EXPECT_EQ(start["executable_string_id"], PLACE);
    EXPECT_EQ(start["environment_list_id"],
              json({"LANG=en_US.UTF-8", "PATH=/usr/local/sbin:/usr/local/bin:/usr/sbin:/usr/bin:/sbin:/bin"}));
    EXPECT_EQ(start["working_directory_string_id"], "/");
    EXPECT_EQ(start["uid"], 0);
    EXPECT_THAT(client.board.read_file(PLACE), testing::StartsWith("#!/bin/sh\n"));

    client.board.set_run(FILE_NAME, {.exit_code = 3, .output = "all\n", .errors = "of it"});
    const ScriptResult result = scripts.execute(NAME, {}, {.user = USER, .join_errors = true});
    EXPECT_EQ(std::tuple(result.exit_code, result.output, result.errors), std::tuple(3, "all\nof it", ""));
    EXPECT_EQ(client.board.calls("spawn_process").at(1).arguments["uid"], 1000);
    EXPECT_EQ(count_uploads(), 1);
}

TEST_F(Scripts, ReportWhyTheyFailed) {
    EXPECT_EQ(failure_of([&] { scripts.run("nonsense"); }), "Script error 100X: Script \"nonsense\" is unknown");
    EXPECT_EQ(failure_with({.exit_code = 2, .output = "x", .errors = " no such file\n"}),
              "Script error 2: no such file");
    EXPECT_EQ(failure_with({.exit_code = 2, .output = "x"}), "Script error 2: <empty error message>");
    EXPECT_EQ(failure_with({.exit_code = 2, .output = "x"}, {.join_errors = true}), "Script error 2: x");
    EXPECT_EQ(failure_with({.output = "\xff"}),
              "Script error 100X: Could not decode stdout for script \"restart_quorbd\" as UTF-8: Invalid bytes");
    EXPECT_EQ(count_uploads(), 1);

    client.board.fail("create_pipe", {.error_code = QuorbOXA::ERROR_CODE_NO_FREE_MEMORY});
    EXPECT_EQ(failure_with({}), "Script error 100X: Could not create pipes for script \"restart_quorbd\": "
                                "Could not create pipe object: E_NO_FREE_MEMORY (129)");
    EXPECT_EQ(failure_with({}), "");
    EXPECT_EQ(count_uploads(), 2) << "it may have been the script's fault";
}

TEST_F(Scripts, PrintMoreThanAPipeHolds) {
    const std::string output(3'500'000, 'x');
    client.board.set_run(FILE_NAME, {.output = output, .errors = output});
    const ScriptResult result = scripts.execute(NAME);
    EXPECT_TRUE(result.output.toStdString() == output && result.errors.toStdString() == output);
}

TEST_F(Scripts, PrintCompressedJson) {
    const auto pack = [](const std::string &text) {
        std::string packed(compressBound(text.size()), '\0');
        uLongf size = packed.size();
        compress(reinterpret_cast<Bytef *>(packed.data()), &size, reinterpret_cast<const Bytef *>(text.data()),
                 text.size());
        return packed.substr(0, size);
    };
    const std::string text = R"({"a":["ä"],"b":3.0,"long":")" + std::string(3'000'000, 'x') + "\"}";
    client.board.set_run(FILE_NAME, {.output = pack(text)});
    EXPECT_TRUE(scripts.run_packed(NAME).dump() == text) << "numbers as they were printed";

    const std::string deep = std::string(100'000, '[') + std::string(100'000, ']');
    for (const std::string &output : {std::string(), text, pack("{"), pack(deep), pack(text).substr(0, 10)}) {
        client.board.set_run(FILE_NAME, {.output = output});
        EXPECT_EQ(failure_of([&] { scripts.run_packed(NAME); }), "Received invalid data");
    }
    client.board.set_run(FILE_NAME, {.exit_code = 1, .errors = "\xff"});
    EXPECT_EQ(failure_of([&] { scripts.run_packed(NAME); }), "Script error 1: <error message not UTF-8 encoded>");
}

TEST_F(Scripts, PrintJson) {
    client.board.set_run(FILE_NAME, {.output = R"({"z": 3.0, "a": ["ä"]})"});
    EXPECT_EQ(scripts.run_json(NAME).dump(), R"({"z":3.0,"a":["ä"]})");
    const std::string deep = std::string(100'000, '[') + std::string(100'000, ']');
    for (const std::string &output : {std::string(), std::string("{"), deep}) {
        client.board.set_run(FILE_NAME, {.output = output});
        EXPECT_THROW(scripts.run_json(NAME).at("z"), nlohmann::json::exception);
    }
    client.board.set_run(FILE_NAME, {.exit_code = 1, .errors = "no"});
    EXPECT_EQ(failure_of([&] { scripts.run_json(NAME); }), "Script error 1: no");
}

TEST_F(Scripts, LeaveNothingBehind) {
    client.board.set_run(FILE_NAME, {.output = "x", .ends = CannedRun::Ends::after_first_look});
    scripts.run(NAME);
    const int references = client.board.references();
    for (int run = 0; run < 100; run++)
        scripts.run(NAME);
    EXPECT_TRUE(client.holds(references));
    EXPECT_EQ(client.board.sessions(), 1);
}

TEST_F(Scripts, StartedTogetherAreUploadedOnce) {
    client.board.set_run(FILE_NAME, {.output = "x"});
    std::vector<std::future<QString>> runs;
    for (int run = 0; run < 10; run++)
        runs.push_back(std::async(std::launch::async, [this] { return scripts.run(NAME); }));
    for (auto &run : runs)
        EXPECT_EQ(run.get(), "x");
    EXPECT_EQ(count_uploads(), 1);
}

// An incomplete script must never run.
TEST_F(Scripts, AreUploadedAgainAfterAFailure) {
    client.board.set_run(FILE_NAME, {.output = "x"});
    client.board.set_free_space(10);
    EXPECT_THAT(failure_of([&] { scripts.run(NAME); }),
                testing::StartsWith("Script error 100X: Could not async-write script \"restart_quorbd\": "));
    EXPECT_THAT(client.board.calls("spawn_process"), IsEmpty());
    client.board.set_free_space(1 << 20);
    EXPECT_EQ(scripts.run(NAME), "x");
}

TEST_F(Scripts, AreKilledOnceWhenTheirJobIsStopped) {
    client.board.set_run(FILE_NAME, {.output = "x", .ends = CannedRun::Ends::when_killed});
    QObject context;
    bool told = false;
    auto job = run_job(&context, [this] { scripts.run(NAME); }, [&] { told = true; }, [&] { told = true; });
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.calls("get_process_state").size() > 1; }));
    job.request_stop();
    job.request_stop();
    wait_for_jobs();
    EXPECT_THAT(client.board.calls("kill_process"), SizeIs(1));
    EXPECT_FALSE(told);

    // The board has started the script, but the answer is lost.
    client.connection.set_timeout(0.3);
    client.board.fail("spawn_process", {.no_answer = true});
    job = run_job(&context, [this] { scripts.run(NAME); });
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.calls("spawn_process").size() == 2; }));
    job.request_stop();
    wait_for_jobs();
    EXPECT_THAT(client.board.calls("kill_process"), SizeIs(2));

    // The first request to kill the script is lost.
    client.board.fail("kill_process", {.error_code = QuorbOXA::ERROR_CODE_UNKNOWN_ERROR, .no_answer = true});
    job = run_job(&context, [this] { scripts.run(NAME); });
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.calls("spawn_process").size() == 3; }));
    job.request_stop();
    wait_for_jobs();
    EXPECT_THAT(client.board.calls("kill_process"), SizeIs(4));
}

// Switching between pages stops many scripts. On a slow link, each further request would delay the next page.
TEST_F(Scripts, AreNotSearchedForIfTheyWereNeverStarted) {
    client.board.set_run(FILE_NAME, {.output = "x"});
    scripts.run(NAME);
    client.board.fail("allocate_list", {.delay = 200ms});
    QObject context;
    const size_t lists = client.board.calls("allocate_list").size();
    auto job = run_job(&context, [this] { scripts.run(NAME); });
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.calls("allocate_list").size() > lists; }));
    job.request_stop();
    wait_for_jobs();
    EXPECT_THAT(client.board.calls("spawn_process"), SizeIs(1));
    EXPECT_THAT(client.board.calls("get_processes"), IsEmpty());
}

// Otherwise, the script would go on unnoticed, and the caller would start it again.
TEST_F(Scripts, AreWatchedEvenIfTheBoardAnswersLate) {
    client.board.set_run(FILE_NAME, {.output = "x", .ends = CannedRun::Ends::after_first_look});
    scripts.run(NAME);
    client.connection.set_timeout(0.1);
    for (const char *function : {"spawn_process", "get_process_state"}) {
        client.board.fail(function, {.no_answer = true, .times = function == std::string("spawn_process") ? 1 : 3});
        EXPECT_EQ(failure_of([&] { EXPECT_EQ(scripts.run(NAME), "x"); }), "") << function;
    }
    EXPECT_THAT(client.board.calls("spawn_process"), SizeIs(3));
}

TEST_F(Scripts, KeepRunningAtTheEndOfTheSession) {
    client.board.set_run(FILE_NAME, {.ends = CannedRun::Ends::when_killed});
    const auto run = std::async(std::launch::async, [this] { EXPECT_THROW(scripts.run(NAME), SessionEnded); });
    EXPECT_TRUE(client.board.wait_for([&] { return !client.board.calls("get_process_state").empty(); }));
    client.session.expire();
}

// Whichever request loses the connection, the run ends and the next one works.
TEST(ScriptsOnABadConnection, EndAndCanBeRunAgain) {
    std::map<std::string, int> requests;
    {
        BoardClient client;
        client.board.set_run(FILE_NAME, {.output = "x"});
        const ScriptRunner scripts(client.session);
        scripts.run(NAME);
        for (const auto &call : client.board.calls())
            requests[call.function]++;
    }
    requests.erase("create_session"); // the first one is sent by BoardClient itself

    std::vector<std::future<void>> tries;
    for (const auto &[function, count] : requests)
        for (int number = 1; number <= count; number++)
            tries.push_back(std::async(std::launch::async, [function = function, number] {
                std::atomic<int> reconnects = 0;
                BoardClient client;
                client.connection.set_timeout(0.5);
                client.board.set_run(FILE_NAME, {.output = "x", .ends = CannedRun::Ends::after_first_look});
                client.board.fail(function, {.disconnect = true}, number);
                client.connection.register_callback(IPConnection::CALLBACK_CONNECTED, [&](int reason) {
                    reconnects += reason == IPConnection::CONNECT_REASON_AUTO_RECONNECT;
                });
                const ScriptRunner scripts(client.session);
                const std::string error = failure_of([&] { scripts.run(NAME); });
                if (function == "spawn_process" || function == "get_process_state") {
                    EXPECT_EQ(error, "") << "the script runs on";
                }
                client.connection.set_timeout(5);
                while (reconnects == 0) // the connection may be lost after the run has ended
                    std::this_thread::sleep_for(1ms);
                EXPECT_EQ(failure_of([&] { EXPECT_EQ(scripts.run(NAME), "x"); }), "") << function << " " << number;
            }));
}

// The simulated board really runs the script, with stand-ins for the commands that would shut down this computer.
TEST_F(Scripts, RebootAndShutDownTheBoard) {
    // This stand-in waits for the script's command, because the script doesn't, and its end would kill the command.
    client.board.write_file("/usr/local/bin/python2",
                            "#!/bin/sh\npython3 \"$@\" || exit\nuntil [ -s /tmp/command ]; do sleep 0.01; done\n",
                            0755);
    for (const char *command : {"bin/systemctl", "sbin/init", "sbin/halt"})
        client.board.write_file(std::string("/usr/") + command, "#!/bin/sh\necho $0 $1 > /tmp/command\n", 0755);

    const struct {
        const char *version;
        QStringList arguments;
        std::string error, command;
    } cases[] = {
        {"1.14 (full)", {"1"}, "", "/bin/systemctl reboot\n"},
        {"1.14 (full)", {"2"}, "", "/bin/systemctl poweroff\n"},
        {"1.3 (fast)", {"1"}, "", "/sbin/init 6\n"},
        {"1.3 (fast)", {"2"}, "", "/sbin/halt\n"},
        {"1.14 (full)", {"3"}, "Script error 1: Unknown command", ""},
        {"1.14 (full)", {}, "Script error 1: Invalid number of arguments provided", ""},
    };
    for (const auto &[version, arguments, error, command] : cases) {
        client.board.write_file("/etc/qn_image_version", version);
        client.board.write_file("/tmp/command", "");
        EXPECT_EQ(
            failure_of([&, &arguments = arguments] { scripts.run("restart_reboot_shutdown_systemd", arguments); }),
            error);
        EXPECT_EQ(client.board.read_file("/tmp/command"), command);
    }
}
