#include "oxa/board/program.h"

#include <gmock/gmock.h>

#include <future>
#include <set>

#include <QtTest>

#include "core/job.h"
#include "tests/oxa/board/board_client.h"
#include "tests/support/soon.h"

using namespace oxa;
using simulated_oxa::CannedRun;
using testing::UnorderedElementsAre;

namespace {

class Programs : public testing::Test {
protected:
    ~Programs() override { EXPECT_TRUE(client.holds(0)); }

    BoardClient client;
    const Session &session = client.session;
};

} // namespace

TEST_F(Programs, AreListed) {
    QStringList names;
    for (const Program &program : Program::all(session))
        names << program.identifier() + ": " + program.options().text("language");
    EXPECT_THAT(names, UnorderedElementsAre("blink: c", "doorbell: shell", "greenhouse: python"));
}

TEST_F(Programs, StoreTheirSettings) {
    const Program program = Program::define(session, "abc");
    program.set_command({"./run", {"-a", "größer"}, {"X=1"}, "sub"});
    program.set_redirections({QuorbOXA::PROGRAM_STDIO_REDIRECTION_PIPE},
                             {QuorbOXA::PROGRAM_STDIO_REDIRECTION_FILE, "out.txt"},
                             {QuorbOXA::PROGRAM_STDIO_REDIRECTION_STDOUT, "ignored"});
    program.set_schedule({QuorbOXA::PROGRAM_START_MODE_CRON, true, 5, "@daily"});
    program.set_option("name", "ABC");
    program.set_option("flag", true);
    program.set_option("python.options", QStringList{"x", "true"});
    program.set_option("number", 12);
    program.set_option("empty", QStringList());

    const ProgramInfo info = program.info();
    EXPECT_EQ(std::tuple(info.identifier, info.root_directory), std::tuple("abc", "/home/qn/programs/abc"));
    EXPECT_EQ(std::tuple(info.command.executable, info.command.working_directory), std::tuple("./run", "sub"));
    EXPECT_EQ(info.command.arguments, QStringList({"-a", "größer"}));
    EXPECT_EQ(info.command.environment, QStringList({"X=1"}));
    EXPECT_EQ(info.input.kind, QuorbOXA::PROGRAM_STDIO_REDIRECTION_PIPE);
    EXPECT_EQ(info.output.file_name, "out.txt");
    EXPECT_EQ(info.errors.file_name, "");
    EXPECT_EQ(std::tuple(info.schedule.continue_after_error, info.schedule.interval, info.schedule.fields),
              std::tuple(true, 5u, "@daily"));
    EXPECT_EQ(info.options.texts("python.options"), QStringList({"x", "true"}));
    EXPECT_EQ(info.options.texts("empty", {"fallback"}), QStringList());

    EXPECT_EQ(failure_of([&] { Program::define(session, "abc"); }),
              "Could not define program object: E_ALREADY_EXISTS (132)");
    EXPECT_EQ(failure_of([&] { program.set_command({"run", {"gr\uFFFDn"}, {}, "."}); }),
              "\"gr\uFFFDn\" is not UTF-8 encoded on the board");
    EXPECT_EQ(client.board.calls("set_custom_program_option_value").at(4).arguments["name_string_id"],
              "python.options.length")
        << "after its items";
    program.purge();
    EXPECT_EQ(client.board.calls("purge_program").at(0).arguments["cookie"], 294);
    EXPECT_EQ(Program::all(session).size(), 3);
}

TEST(ProgramOptions, ReturnTheFallbackForInvalidValues) {
    const ProgramOptions options({{"number", "12"},
                                  {"yes", "true"},
                                  {"no", "false"},
                                  {"odd", "True"},
                                  {"short.length", "2"},
                                  {"short.item0", "x"},
                                  {"negative.length", "-1"},
                                  {"broken.length", "many"}});
    EXPECT_EQ(options.number("number"), 12);
    EXPECT_EQ(options.number("yes", 7), 7);
    EXPECT_TRUE(options.flag("yes") && options.flag("odd", true) && options.flag("missing", true));
    EXPECT_FALSE(options.flag("no", true) || options.flag("odd") || options.flag("missing"));
    const QStringList fallback{"fallback"};
    for (const char *name : {"short", "broken", "missing"})
        EXPECT_EQ(options.texts(name, fallback), fallback) << name;
    EXPECT_EQ(options.texts("negative", fallback), QStringList());
}

TEST_F(Programs, ReportTheirRuns) {
    const Program program = Program::define(session, "abc");
    program.set_command({"run", {}, {}, "."});
    client.board.set_run("run", {.exit_code = 3});
    EXPECT_FALSE(program.status().last_run);

    QObject context;
    int changes = 0;
    const auto listener = program.on_change(&context, [&] { changes++; });
    program.start();
    EXPECT_TRUE(soon([&] { return changes > 0; }));
    const ProgramStatus status = program.status();
    EXPECT_EQ(std::tuple(status.scheduler_state, status.scheduler_message),
              std::tuple(QuorbOXA::PROGRAM_SCHEDULER_STATE_STOPPED, ""));
    ASSERT_TRUE(status.last_run);
    EXPECT_GT(status.last_run->timestamp, 0);
    const ProcessState end = status.last_run->process.wait_or_kill();
    EXPECT_EQ(std::tuple(end.state, end.exit_code), std::tuple(QuorbOXA::PROCESS_STATE_EXITED, 3));
}

TEST_F(Programs, HaveProcessesToInspectAndKill) {
    client.board.set_run("run", {.ends = CannedRun::Ends::when_killed});
    const File null = File::open(session, "/dev/null");
    const Process process = Process::start(session, {"/bin/run", {"a"}, {"X=1"}}, USER, {null, null, null});
    const auto all = Process::all(session);
    const auto found = std::ranges::find(all, process.id(), &Process::id);
    ASSERT_NE(found, all.end());
    const Process &same = *found;
    EXPECT_EQ(same.command().executable, "/bin/run");
    EXPECT_EQ(same.command().arguments, QStringList({"a"}));
    EXPECT_EQ(same.identity().user, 1000);
    EXPECT_EQ(same.streams().input.id(), null.id());
    same.kill();
    EXPECT_EQ(process.wait_or_kill().exit_code, QuorbOXA::PROCESS_SIGNAL_KILL);
    EXPECT_EQ(failure_of([&] { same.kill(); }), "") << "an earlier order may have been late";

    const Process none = Process::start(session, {"/nothing"}, ROOT, {null, null, null});
    EXPECT_EQ(std::tuple(none.state().state, none.state().exit_code), std::tuple(QuorbOXA::PROCESS_STATE_ERROR, 127));
}

// Whichever request loses its answer, everything is done, and done only once.
TEST(ProgramsOnASlowBoard, AreChangedOnceThoughAnswersAreLost) {
    const auto work = [](BoardClient &client) {
        client.board.set_run("run", {.ends = CannedRun::Ends::when_killed});
        const Program program = Program::define(client.session, "abc");
        program.set_command({"run", {"a", "b"}, {}, "."});
        program.set_option("name", "ABC");
        program.start();
        const ProgramInfo info = program.info();
        EXPECT_EQ(info.command.arguments, QStringList({"a", "b"}));
        EXPECT_EQ(info.options.text("name"), "ABC");
        const auto run = program.status().last_run;
        ASSERT_TRUE(run);
        run->process.kill();
        EXPECT_EQ(run->process.wait_or_kill().state, QuorbOXA::PROCESS_STATE_KILLED);
    };
    std::set<std::string> functions;
    {
        BoardClient client;
        work(client);
        for (const auto &call : client.board.calls())
            functions.insert(call.function);
    }
    functions.erase("create_session"); // sent by BoardClient itself
    functions.erase("release_object_unchecked");
    std::vector<std::future<void>> tries;
    for (const std::string &function : functions)
        tries.push_back(std::async(std::launch::async, [&work, function] {
            SCOPED_TRACE(function);
            BoardClient client;
            client.connection.set_timeout(0.5);
            client.board.fail(function, {.no_answer = true});
            EXPECT_EQ(failure_of([&] { work(client); }), "");
            EXPECT_EQ(client.time_outs, 1);
            for (const char *once : {"start_program", "kill_process"})
                EXPECT_EQ(client.board.calls(once).size(), 1);
        }));
}

// The process may already be saving its data, for example after a click on "Exit".
TEST(ProgramsOnASlowBoard, ReceiveASignalOnlyOnce) {
    BoardClient client;
    client.board.set_run("run", {.ends = CannedRun::Ends::when_killed});
    const File null = File::open(client.session, "/dev/null");
    const Process process = Process::start(client.session, {"/bin/run", {}, {}}, USER, {null, null, null});
    client.connection.set_timeout(0.2);
    client.board.fail("kill_process", {.no_answer = true});
    process.kill(QuorbOXA::PROCESS_SIGNAL_CONTINUE); // a signal that the process survives
    EXPECT_EQ(process.state().state, QuorbOXA::PROCESS_STATE_RUNNING);
    EXPECT_EQ(client.board.calls("kill_process").size(), 1);
}

TEST(ProgramsOnASlowBoard, AreNotMistakenForNewOnes) {
    BoardClient client;
    client.connection.set_timeout(0.2);
    client.board.fail("define_program", {.no_answer = true});
    EXPECT_EQ(failure_of([&] { Program::define(client.session, "blink"); }),
              "Could not define program object: E_ALREADY_EXISTS (132)");

    // The user cancels while the answer is pending.
    client.board.fail("define_program", {.no_answer = true});
    QObject context;
    std::stop_source job = run_job(&context, [&] { Program::define(client.session, "abc"); });
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.calls("define_program").size() == 3; }));
    job.request_stop();
    wait_for_jobs();
    EXPECT_EQ(Program::all(client.session).size(), 3);

    // A program that another client has just defined is kept, even if the user cancels.
    client.connection.set_timeout(5);
    Program::define(client.session, "abc");
    client.board.fail("define_program", {.delay = 300ms});
    job = run_job(&context, [&] { Program::define(client.session, "abc"); });
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.calls("define_program").size() == 5; }));
    job.request_stop();
    wait_for_jobs();
    EXPECT_EQ(Program::all(client.session).size(), 4);
}
