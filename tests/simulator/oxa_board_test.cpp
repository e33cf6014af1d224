#include "simulator/oxa/board.h"

#include "bindings/ip_connection.h"
#include "bindings/quorb_oxa.h"
#include "simulator/simulator.h"
#include "tests/bindings/scripted_peer.h"

#include <gmock/gmock.h>
#include <numeric>

using simulated_oxa::Board;
using simulated_oxa::CannedRun;
using testing::ElementsAre;
using testing::SizeIs;

namespace {

constexpr int NON_BLOCKING_READER = QuorbOXA::FILE_FLAG_READ_ONLY | QuorbOXA::FILE_FLAG_NON_BLOCKING;
constexpr int NEW_FILE = QuorbOXA::FILE_FLAG_WRITE_ONLY | QuorbOXA::FILE_FLAG_CREATE |
                         QuorbOXA::FILE_FLAG_NON_BLOCKING | QuorbOXA::FILE_FLAG_TRUNCATE;

struct OXABoardTest : testing::Test {
    OXABoardTest() {
        connection.connect("127.0.0.1", simulator.port());
        connection.set_timeout(20); // for busy machines
        session = oxa.create_session(60).session_id;
        oxa.register_callback(QuorbOXA::CALLBACK_ASYNC_FILE_READ,
                              [this](uint16_t, uint8_t code, const auto &buffer, uint8_t length) {
                                  reads.put({code, std::string(buffer.begin(), buffer.begin() + length)});
                              });
        oxa.register_callback(QuorbOXA::CALLBACK_ASYNC_FILE_WRITE,
                              [this](uint16_t, uint8_t code, uint8_t length) { writes.put({code, length}); });
        oxa.register_callback(QuorbOXA::CALLBACK_PROCESS_STATE_CHANGED,
                              [this](uint16_t, uint8_t state, uint64_t, uint8_t code) { states.put({state, code}); });
    }
    ~OXABoardTest() override { connection.disconnect(); }

    int string(const std::string &text) const { return oxa.allocate_string(text.size(), text, session).string_id; }
    int list(const std::vector<std::string> &texts) const {
        const int id = oxa.allocate_list(texts.size(), session).list_id;
        for (const std::string &text : texts)
            EXPECT_EQ(oxa.append_to_list(id, string(text)), 0);
        return id;
    }
    std::string text(int id) const { return oxa.get_string_chunk(id, 0).buffer; }

    QuorbOXA::OpenFile open(const std::string &name, int flags = NON_BLOCKING_READER, int permissions = 0644) const {
        return oxa.open_file(string(name), flags, permissions, 1000, 1000, session);
    }
    QuorbOXA::WriteFile write(int file, const std::string &text) const {
        return oxa.write_file(file, padded(text), text.size());
    }
    static std::array<uint8_t, 61> padded(const std::string &text) {
        std::array<uint8_t, 61> buffer{};
        std::copy(text.begin(), text.end(), buffer.begin());
        return buffer;
    }
    std::string read(int file) const {
        std::string text;
        for (;;) {
            const auto part = oxa.read_file(file, 62);
            EXPECT_EQ(part.error_code, 0);
            if (part.length_read == 0)
                return text;
            text.append(part.buffer.begin(), part.buffer.begin() + part.length_read);
        }
    }

    QuorbOXA::SpawnProcess spawn(const std::string &executable, const std::vector<std::string> &arguments, int out,
                                 int errors) const {
        return oxa.spawn_process(string(executable), list(arguments),
                                 list({"LANG=en_US.UTF-8", "PATH=/usr/local/bin:/usr/bin:/bin"}), string("/"), 0, 0,
                                 open("/dev/null").file_id, out, errors, session);
    }

    // Returns the cookie that is required to purge a program.
    static int cookie(const std::string &identifier) {
        return std::accumulate(identifier.begin(), identifier.end(), 0);
    }

    using Read = std::pair<int, std::string>;
    using Write = std::pair<int, int>;
    using State = std::pair<int, int>;

    Simulator simulator;
    Board &board = Board::of(simulator.plug<QuorbOXA>("oxa"));
    const size_t at_start = board.objects().size();
    Inbox<Read> reads;
    Inbox<Write> writes;
    Inbox<State> states;
    Inbox<bool> reconnected;
    IPConnection connection;
    QuorbOXA oxa{"oxa", connection};
    int session = 0;
};

TEST_F(OXABoardTest, KeepsObjectsWhileTheyAreReferenced) {
    const int before = board.references();
    const int first = string("first"), list = oxa.allocate_list(2, session).list_id;
    EXPECT_EQ(oxa.append_to_list(list, first), 0);
    EXPECT_EQ(oxa.append_to_list(list, first), 0);
    EXPECT_EQ(oxa.release_object(first, session), 0);
    EXPECT_EQ(oxa.release_object(first, session), QuorbOXA::ERROR_CODE_UNKNOWN_OBJECT_ID) << "it isn't ours any more";

    const auto item = oxa.get_list_item(list, 1, session);
    EXPECT_EQ(item, (QuorbOXA::ListItem{0, uint16_t(first), QuorbOXA::OBJECT_TYPE_STRING}));
    EXPECT_EQ(oxa.get_list_item(list, 2, session).error_code, QuorbOXA::ERROR_CODE_OUT_OF_RANGE);
    EXPECT_EQ(oxa.remove_from_list(list, 0), 0);
    EXPECT_EQ(oxa.get_list_length(list).length, 1);
    EXPECT_EQ(board.references(), before + 2);

    EXPECT_EQ(oxa.release_object(list, session), 0);
    EXPECT_EQ(text(first), "first") << "held by the reference that came with the item";
    EXPECT_EQ(oxa.release_object(first, session), 0);
    EXPECT_EQ(oxa.get_string_length(first).error_code, QuorbOXA::ERROR_CODE_UNKNOWN_OBJECT_ID);
    EXPECT_THAT(board.objects(), SizeIs(at_start));
}

TEST_F(OXABoardTest, ReleasesTheObjectsOfAnEndedSession) {
    EXPECT_EQ(oxa.get_list_length(string("text")).error_code, QuorbOXA::ERROR_CODE_UNKNOWN_OBJECT_ID) << "no list";
    const int other = oxa.create_session(60).session_id;
    EXPECT_EQ(oxa.expire_session(session), 0);
    EXPECT_THAT(board.objects(), SizeIs(at_start));
    EXPECT_EQ(oxa.keep_session_alive(session, 60), QuorbOXA::ERROR_CODE_UNKNOWN_SESSION_ID);
    EXPECT_EQ(oxa.allocate_list(0, session).error_code, QuorbOXA::ERROR_CODE_UNKNOWN_SESSION_ID);
    EXPECT_EQ(oxa.keep_session_alive(other, 0), 0) << "its time is over at once";
    EXPECT_TRUE(board.wait_for([&] { return board.sessions() == 0; }));
}

TEST_F(OXABoardTest, KeepsStringsInPieces) {
    const std::string long_text(130, 'x');
    const int id = oxa.allocate_string(130, long_text.substr(0, 58), session).string_id;
    EXPECT_EQ(oxa.get_string_length(id).length, 58u) << "what was written, not what was reserved";
    EXPECT_EQ(oxa.set_string_chunk(id, 58, long_text.substr(0, 58)), 0);
    EXPECT_EQ(oxa.set_string_chunk(id, 116, long_text.substr(0, 14)), 0);
    EXPECT_EQ(oxa.set_string_chunk(id, 130, "x"), QuorbOXA::ERROR_CODE_OUT_OF_RANGE);
    EXPECT_EQ(oxa.get_string_length(id).length, 130u);
    EXPECT_THAT(oxa.get_string_chunk(id, 0).buffer, SizeIs(63));
    EXPECT_THAT(oxa.get_string_chunk(id, 126).buffer, SizeIs(4));
    EXPECT_EQ(oxa.truncate_string(id, 3), 0);
    EXPECT_EQ(text(id), "xxx");
}

TEST_F(OXABoardTest, OpensFilesOfItsFolder) {
    const auto created = open("/home/qn/notes", NEW_FILE, 0555);
    ASSERT_EQ(created.error_code, 0);
    EXPECT_EQ(write(created.file_id, "some text"), (QuorbOXA::WriteFile{0, 9}));
    EXPECT_EQ(board.read_file("/home/qn/notes"), "some text");

    const auto info = oxa.get_file_info(created.file_id, session);
    EXPECT_EQ(std::tuple(info.type, info.permissions, info.uid, info.gid, info.length),
              std::tuple(QuorbOXA::FILE_TYPE_REGULAR, 0555, 1000u, 1000u, 9u));
    EXPECT_EQ(text(info.name_string_id), "/home/qn/notes");
    EXPECT_EQ(oxa.truncate_string(info.name_string_id, 0), QuorbOXA::ERROR_CODE_OBJECT_IS_LOCKED);

    const auto reader = open("/home/qn/notes");
    EXPECT_EQ(read(reader.file_id), "some text");
    EXPECT_EQ(oxa.set_file_position(reader.file_id, -4, QuorbOXA::FILE_ORIGIN_END).position, 5u);
    EXPECT_EQ(read(reader.file_id), "text");
    EXPECT_EQ(write(reader.file_id, "x").error_code, QuorbOXA::ERROR_CODE_BAD_FILE_DESCRIPTOR);
    const auto null = open("/dev/null");
    EXPECT_EQ(oxa.get_file_info(null.file_id, session).type, QuorbOXA::FILE_TYPE_CHARACTER);

    // No path leads out of the board's folder.
    std::filesystem::create_symlink("/etc/hostname", board.folder() / "tmp/link");
    for (const char *name : {"/tmp/link", "/../../../../etc/hostname"})
        EXPECT_EQ(read(open(name).file_id), board.read_file("/etc/hostname")) << name;
}

TEST_F(OXABoardTest, RefusesToOpenFiles) {
    const struct {
        std::string name;
        int flags, code;
    } cases[] = {
        {"/etc/nothing", NON_BLOCKING_READER, QuorbOXA::ERROR_CODE_DOES_NOT_EXIST},
        {"/nowhere/file", NEW_FILE, QuorbOXA::ERROR_CODE_DOES_NOT_EXIST},
        {"/etc/hostname", NEW_FILE | QuorbOXA::FILE_FLAG_EXCLUSIVE, QuorbOXA::ERROR_CODE_ALREADY_EXISTS},
        {"/etc/hostname", NEW_FILE | QuorbOXA::FILE_FLAG_EXCLUSIVE | QuorbOXA::FILE_FLAG_REPLACE, 0},
        {"/etc", NON_BLOCKING_READER, QuorbOXA::ERROR_CODE_IS_DIRECTORY},
        {"/etc", NEW_FILE, QuorbOXA::ERROR_CODE_IS_DIRECTORY},
        {"/etc/hostname/file", NEW_FILE, QuorbOXA::ERROR_CODE_NOT_A_DIRECTORY},
        {"etc/hostname", NON_BLOCKING_READER, QuorbOXA::ERROR_CODE_INVALID_PARAMETER},
        {"/etc/hostname", QuorbOXA::FILE_FLAG_NON_BLOCKING, QuorbOXA::ERROR_CODE_INVALID_PARAMETER},
    };
    for (const auto &[name, flags, code] : cases)
        EXPECT_EQ(open(name, flags).error_code, code) << name << " " << flags;

    const int blocking = open("/etc/hostname", QuorbOXA::FILE_FLAG_READ_WRITE).file_id;
    EXPECT_EQ(oxa.read_file(blocking, 1).error_code, QuorbOXA::ERROR_CODE_NOT_SUPPORTED);
    EXPECT_EQ(write(blocking, "x").error_code, QuorbOXA::ERROR_CODE_NOT_SUPPORTED);
}

TEST_F(OXABoardTest, ReportsAsynchronousReads) {
    board.write_file("/tmp/data", std::string(150, 'x'));
    const std::string whole(60, 'x');
    const int file = open("/tmp/data").file_id;
    oxa.read_file_async(file, 120);
    EXPECT_EQ(reads.take(), Read(0, whole));
    EXPECT_EQ(reads.take(), Read(0, whole));
    oxa.read_file_async(file, 3000); // the first report after the 120 bytes belongs to this
    EXPECT_EQ(reads.take(), Read(0, whole.substr(0, 30)));
    EXPECT_EQ(reads.take(), Read(0, "")) << "there is no more";
    oxa.read_file_async(file, 0);
    EXPECT_EQ(reads.take(), Read(0, ""));
    EXPECT_EQ(oxa.abort_async_file_read(file), QuorbOXA::ERROR_CODE_INVALID_OPERATION);

    board.write_file("/tmp/data", std::string(60 * 500, 'x'));
    oxa.read_file_async(file, 1'000'000); // continues after the last read, in several bursts
    size_t length = 150;
    for (Read part = reads.take(); !part.second.empty(); part = reads.take())
        length += part.second.size();
    EXPECT_EQ(length, 60 * 500u);

    board.set_read_pause(10min);
    oxa.read_file_async(file, 1);
    oxa.read_file_async(file, 1);
    EXPECT_EQ(reads.take(), Read(QuorbOXA::ERROR_CODE_INVALID_OPERATION, "")) << "one at a time";
    EXPECT_EQ(oxa.abort_async_file_read(file), 0);
    EXPECT_EQ(reads.take(), Read(QuorbOXA::ERROR_CODE_OPERATION_ABORTED, ""));
}

TEST_F(OXABoardTest, ReportsAsynchronousWritesAndAFullDisk) {
    const int file = open("/tmp/data", NEW_FILE).file_id;
    board.set_free_space(100);
    oxa.write_file_unchecked(file, padded("one "), 4);
    oxa.write_file_async(file, padded("two"), 3);
    EXPECT_EQ(writes.take(), Write(0, 3));
    EXPECT_EQ(board.read_file("/tmp/data"), "one two");
    EXPECT_EQ(write(file, std::string(61, 'x')).length_written, 61);
    EXPECT_EQ(write(file, std::string(61, 'x')).length_written, 32) << "no room for all of it";
    oxa.write_file_async(file, padded("x"), 1);
    EXPECT_EQ(writes.take(), Write(QuorbOXA::ERROR_CODE_NO_FREE_SPACE, 0));
}

TEST_F(OXABoardTest, ListsAndMakesDirectories) {
    auto make = [&](const std::string &name, int flags) {
        return oxa.create_directory(string(name), flags, 0755, 1000, 1000);
    };
    EXPECT_EQ(make("/home/qn/a/b", 0), QuorbOXA::ERROR_CODE_DOES_NOT_EXIST);
    EXPECT_EQ(make("/home/qn/a/b", QuorbOXA::DIRECTORY_FLAG_RECURSIVE), 0);
    EXPECT_EQ(make("/home/qn/a/b", 0), 0);
    EXPECT_EQ(make("/home/qn/a/b", QuorbOXA::DIRECTORY_FLAG_EXCLUSIVE), QuorbOXA::ERROR_CODE_ALREADY_EXISTS);
    board.write_file("/home/qn/a/file", "");

    const int directory = oxa.open_directory(string("/home/qn/a"), session).directory_id;
    EXPECT_EQ(text(oxa.get_directory_name(directory, session).name_string_id), "/home/qn/a");
    for (int round = 0; round < 2; ++round) {
        std::vector<std::pair<std::string, int>> entries;
        for (;;) {
            const auto entry = oxa.get_next_directory_entry(directory, session);
            if (entry.error_code == QuorbOXA::ERROR_CODE_NO_MORE_DATA)
                break;
            entries.emplace_back(text(entry.name_string_id), entry.type);
        }
        EXPECT_THAT(entries, ElementsAre(std::pair("b", QuorbOXA::DIRECTORY_ENTRY_TYPE_DIRECTORY),
                                         std::pair("file", QuorbOXA::DIRECTORY_ENTRY_TYPE_REGULAR)));
        EXPECT_EQ(oxa.rewind_directory(directory), 0);
    }
}

struct OXAProcessTest : OXABoardTest {
    int out = pipe(), errors = pipe();

    int pipe(int length = 0) const {
        return oxa.create_pipe(QuorbOXA::PIPE_FLAG_NON_BLOCKING_READ, length, session).file_id;
    }
    // Returns the state without its time, which isn't predictable.
    State state(int process) const {
        const auto state = oxa.get_process_state(process);
        return {state.state, state.exit_code};
    }
};

TEST_F(OXAProcessTest, AnswersScriptsFromATable) {
    board.set_run("walk.py", {.exit_code = 2, .errors = "Missing parameters"});
    board.set_run("walk.py", {"/home"}, {.output = "{}", .files = {{"/tmp/seen", "yes"}}});

    const int process = spawn("/usr/local/scripts/walk.py", {"/home"}, out, errors).process_id;
    EXPECT_EQ(state(process), State(QuorbOXA::PROCESS_STATE_EXITED, 0)) << "over before the first look";
    EXPECT_EQ(states.take(), State(QuorbOXA::PROCESS_STATE_EXITED, 0));
    EXPECT_EQ(read(out), "{}");
    EXPECT_EQ(board.read_file("/tmp/seen"), "yes");

    spawn("/usr/local/scripts/walk.py", {}, out, errors);
    EXPECT_EQ(states.take(), State(QuorbOXA::PROCESS_STATE_EXITED, 2));
    EXPECT_EQ(read(errors), "Missing parameters");
    EXPECT_EQ(board.calls("spawn_process").at(0).arguments["arguments_list_id"], json({"/home"}));
}

TEST_F(OXAProcessTest, SimulatesScriptsThatRunUntilTheyAreKilled) {
    board.set_run("slow", {.ends = CannedRun::Ends::after_first_look});
    const int slow = spawn("/slow", {}, out, errors).process_id;
    EXPECT_EQ(state(slow), State(QuorbOXA::PROCESS_STATE_RUNNING, 0));
    EXPECT_EQ(states.take(), State(QuorbOXA::PROCESS_STATE_EXITED, 0));

    board.set_run("endless", {.ends = CannedRun::Ends::when_killed});
    const int endless = spawn("/endless", {}, out, errors).process_id;
    EXPECT_EQ(oxa.kill_process(endless, QuorbOXA::PROCESS_SIGNAL_STOP), 0);
    EXPECT_EQ(states.take(), State(QuorbOXA::PROCESS_STATE_STOPPED, QuorbOXA::PROCESS_SIGNAL_STOP));
    EXPECT_EQ(oxa.kill_process(endless, QuorbOXA::PROCESS_SIGNAL_KILL), 0);
    EXPECT_EQ(states.take(), State(QuorbOXA::PROCESS_STATE_KILLED, QuorbOXA::PROCESS_SIGNAL_KILL));
    EXPECT_EQ(oxa.kill_process(endless, QuorbOXA::PROCESS_SIGNAL_KILL), QuorbOXA::ERROR_CODE_INVALID_OPERATION);
}

TEST_F(OXAProcessTest, BlocksAScriptWhosePipeIsFull) {
    board.set_run("chatty", {.output = std::string(10'000, 'x')});
    const int small = pipe(4096);
    const int process = spawn("/chatty", {}, small, errors).process_id;
    EXPECT_EQ(state(process), State(QuorbOXA::PROCESS_STATE_RUNNING, 0));
    size_t length = 0;
    while (length < 10'000)
        length += read(small).size();
    EXPECT_EQ(states.take(), State(QuorbOXA::PROCESS_STATE_EXITED, 0));
}

TEST_F(OXAProcessTest, ReportsWhyAProcessWasNotStarted) {
    const int writer = open("/usr/local/scripts/new.sh", NEW_FILE, 0755).file_id;
    write(writer, "#!/bin/sh\n");
    for (auto [name, code] : {std::pair("/nothing", 127), {"/etc/hostname", 126}, {"/usr/local/scripts/new.sh", 126}}) {
        const auto process = spawn(name, {}, out, errors);
        EXPECT_EQ(process.error_code, 0);
        EXPECT_EQ(state(process.process_id), State(QuorbOXA::PROCESS_STATE_ERROR, code)) << name;
    }
    const int no_texts = oxa.allocate_list(1, session).list_id;
    oxa.append_to_list(no_texts, writer);
    EXPECT_EQ(
        oxa.spawn_process(string("/bin/true"), no_texts, list({}), string("/"), 0, 0, writer, out, errors, session)
            .error_code,
        QuorbOXA::ERROR_CODE_WRONG_LIST_ITEM_TYPE);
}

TEST_F(OXABoardTest, SimulatesFailures) {
    board.fail("open_file", {.error_code = QuorbOXA::ERROR_CODE_ACCESS_DENIED, .times = 2}, 2);
    std::vector<int> codes;
    for (int i = 0; i < 4; ++i)
        codes.push_back(open("/etc/hostname").error_code);
    EXPECT_THAT(codes, ElementsAre(0, 121, 121, 0));
    board.fail("open_file", {.error_code = 121, .about = "/etc/group"});
    EXPECT_EQ(open("/etc/hostname").error_code, 0);
    EXPECT_EQ(open("/etc/group").error_code, 121);

    connection.set_timeout(0.1);
    const int before = board.references();
    board.fail("allocate_list", {.no_answer = true});
    EXPECT_ANY_THROW(oxa.allocate_list(0, session));
    EXPECT_EQ(board.references(), before + 1) << "it was done";
    connection.set_timeout(20);
    board.fail("allocate_list", {.delay = 150ms});
    EXPECT_EQ(oxa.allocate_list(0, session).error_code, 0);
}

struct OXAProgramTest : OXABoardTest {
    OXAProgramTest() {
        oxa.register_callback(QuorbOXA::CALLBACK_PROGRAM_SCHEDULER_STATE_CHANGED,
                              [this](uint16_t) { scheduler_changes.put(true); });
        oxa.register_callback(QuorbOXA::CALLBACK_PROGRAM_PROCESS_SPAWNED, [this](uint16_t) { starts.put(true); });
    }
    ~OXAProgramTest() override { oxa.clear_callbacks(); } // before the members that the callbacks use are destroyed

    void set_command(const std::string &executable) const {
        EXPECT_EQ(oxa.set_program_command(program, string(executable), list({"loud"}), list({}), string(".")), 0);
    }
    int set_schedule(int mode, bool continue_after_error = false, int interval = 0, int fields = 0) const {
        return oxa.set_program_schedule(program, mode, continue_after_error, interval, fields);
    }
    std::pair<int, std::string> scheduler_state() const {
        const auto state = oxa.get_program_scheduler_state(program, session);
        return {state.state, text(state.message_string_id)};
    }
    State last_run() const {
        const auto process = oxa.get_last_spawned_program_process(program, session);
        const auto state = oxa.get_process_state(process.process_id);
        return {state.state, state.exit_code};
    }

    Inbox<bool> scheduler_changes, starts;
    int program = oxa.define_program(string("alarm"), session).program_id;
};

TEST_F(OXAProgramTest, DefinesAndPurgesPrograms) {
    for (const char *identifier : {"ab", "-abc", "a b c", "abc\n", "../abc"})
        EXPECT_EQ(oxa.define_program(string(identifier), session).error_code, QuorbOXA::ERROR_CODE_INVALID_PARAMETER);
    EXPECT_EQ(oxa.define_program(string("alarm"), session).error_code, QuorbOXA::ERROR_CODE_ALREADY_EXISTS);
    EXPECT_EQ(text(oxa.get_program_identifier(program, session).identifier_string_id), "alarm");
    EXPECT_EQ(text(oxa.get_program_root_directory(program, session).root_directory_string_id),
              "/home/qn/programs/alarm");
    EXPECT_TRUE(std::filesystem::is_directory(board.folder() / "home/qn/programs/alarm/log"));

    auto count = [&] { return oxa.get_list_length(oxa.get_programs(session).programs_list_id).length; };
    const int programs = count();
    EXPECT_EQ(oxa.get_last_spawned_program_process(program, session).error_code, QuorbOXA::ERROR_CODE_DOES_NOT_EXIST);
    EXPECT_EQ(oxa.purge_program(program, cookie("alarm") - 1), QuorbOXA::ERROR_CODE_INVALID_PARAMETER);
    EXPECT_EQ(oxa.purge_program(program, cookie("alarm")), 0);
    EXPECT_FALSE(std::filesystem::exists(board.folder() / "home/qn/programs/alarm"));
    EXPECT_EQ(oxa.start_program(program), QuorbOXA::ERROR_CODE_PROGRAM_IS_PURGED);
    EXPECT_EQ(count(), programs - 1);
}

TEST_F(OXAProgramTest, KeepsOptionsInOrder) {
    auto set = [&](const std::string &name, const std::string &value) {
        return oxa.set_custom_program_option_value(program, string(name), string(value));
    };
    EXPECT_EQ(set("name", " T\u00fcr \\ \U0001f514\n"), 0);
    EXPECT_EQ(set("language", "c"), 0);
    EXPECT_EQ(set("gone", ""), 0);
    EXPECT_EQ(set("language", "shell"), 0);
    EXPECT_EQ(oxa.remove_custom_program_option(program, string("gone")), 0);
    EXPECT_EQ(oxa.remove_custom_program_option(program, string("gone")), QuorbOXA::ERROR_CODE_DOES_NOT_EXIST);

    const int names = oxa.get_custom_program_option_names(program, session).names_list_id;
    EXPECT_EQ(oxa.get_list_length(names).length, 2);
    EXPECT_EQ(text(oxa.get_list_item(names, 1, session).item_object_id), "language");
    auto get = [&](const std::string &name) {
        return oxa.get_custom_program_option_value(program, string(name), session);
    };
    EXPECT_EQ(text(get("language").value_string_id), "shell");
    EXPECT_EQ(get("gone").error_code, QuorbOXA::ERROR_CODE_DOES_NOT_EXIST);
    EXPECT_THAT(board.read_file("/home/qn/programs/alarm/program.conf"),
                testing::HasSubstr("custom.name = \\x20T\\u00fcr \\\\ \\U0001f514\\n\ncustom.language = shell\n"));
}

TEST_F(OXAProgramTest, StartsProgramsIntoTheirLogs) {
    board.set_run("ring", {"loud"}, {.exit_code = 3, .output = "ding ", .errors = "dong "});
    set_command("./ring");
    EXPECT_EQ(oxa.set_program_stdio_redirection(program, QuorbOXA::PROGRAM_STDIO_REDIRECTION_DEV_NULL, 0,
                                                QuorbOXA::PROGRAM_STDIO_REDIRECTION_CONTINUOUS_LOG, 0,
                                                QuorbOXA::PROGRAM_STDIO_REDIRECTION_FILE, string("errors")),
              0);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(oxa.start_program(program), 0);
        starts.take();
        EXPECT_EQ(last_run(), State(QuorbOXA::PROCESS_STATE_EXITED, 3));
    }
    EXPECT_EQ(board.read_file("/home/qn/programs/alarm/log/continuous_stdout.log"), "ding ding ");
    EXPECT_EQ(board.read_file("/home/qn/programs/alarm/bin/errors"), "dong ");
    EXPECT_EQ(scheduler_state(), std::pair(QuorbOXA::PROGRAM_SCHEDULER_STATE_STOPPED, std::string()));

    board.set_run("ring", {"loud"}, {.ends = CannedRun::Ends::when_killed});
    EXPECT_EQ(oxa.start_program(program), 0);
    EXPECT_EQ(oxa.start_program(program), QuorbOXA::ERROR_CODE_INVALID_OPERATION) << "it runs";
}

TEST_F(OXAProgramTest, StartsProgramsByTheirSchedule) {
    board.set_run("ring", {.exit_code = 1});
    set_command("ring");
    EXPECT_EQ(oxa.continue_program_schedule(program), QuorbOXA::ERROR_CODE_INVALID_OPERATION) << "there is none";
    EXPECT_EQ(set_schedule(QuorbOXA::PROGRAM_START_MODE_INTERVAL, false, 1000), 0);
    for (bool again : {true, false}) {
        starts.take();
        scheduler_changes.take(); // runs
        scheduler_changes.take(); // stops because of the error
        EXPECT_EQ(scheduler_state().first, QuorbOXA::PROGRAM_SCHEDULER_STATE_STOPPED);
        EXPECT_THAT(scheduler_state().second, testing::HasSubstr("exit code 1"));
        if (again) {
            EXPECT_EQ(oxa.continue_program_schedule(program), 0);
        }
    }
    EXPECT_EQ(set_schedule(QuorbOXA::PROGRAM_START_MODE_INTERVAL, true, 0), 0);
    for (int i = 0; i < 3; ++i)
        starts.take();

    EXPECT_EQ(set_schedule(QuorbOXA::PROGRAM_START_MODE_CRON, true, 0, string("@daily")), 0);
    EXPECT_EQ(text(oxa.get_program_schedule(program, session).start_fields_string_id), "@daily");
    EXPECT_EQ(set_schedule(QuorbOXA::PROGRAM_START_MODE_NEVER), 0);
    EXPECT_EQ(oxa.get_program_schedule(program, session).start_fields_string_id, 0);
    EXPECT_EQ(scheduler_state(), std::pair(QuorbOXA::PROGRAM_SCHEDULER_STATE_STOPPED, std::string()));
}

TEST_F(OXAProgramTest, WaitsForCron) {
    board.set_run("ring", {});
    set_command("ring");
    EXPECT_EQ(set_schedule(QuorbOXA::PROGRAM_START_MODE_CRON, true, 0, string("@daily")), 0);
    EXPECT_EQ(oxa.get_last_spawned_program_process(program, session).error_code, QuorbOXA::ERROR_CODE_DOES_NOT_EXIST);
    board.start_by_cron("alarm");
    EXPECT_EQ(last_run(), State(QuorbOXA::PROCESS_STATE_EXITED, 0));
}

TEST_F(OXAProgramTest, KnowsProgramsFromTheStart) {
    const int list = oxa.get_programs(session).programs_list_id;
    std::map<std::string, int> states; // or error codes
    for (int i = 0; i < oxa.get_list_length(list).length; ++i) {
        program = oxa.get_list_item(list, i, session).item_object_id;
        const auto process = oxa.get_last_spawned_program_process(program, session);
        states[text(oxa.get_program_identifier(program, session).identifier_string_id)] =
            process.error_code ? process.error_code : last_run().first;
    }
    EXPECT_EQ(states, (std::map<std::string, int>{{"alarm", QuorbOXA::ERROR_CODE_DOES_NOT_EXIST},
                                                  {"blink", QuorbOXA::ERROR_CODE_DOES_NOT_EXIST},
                                                  {"doorbell", QuorbOXA::PROCESS_STATE_KILLED},
                                                  {"greenhouse", QuorbOXA::PROCESS_STATE_EXITED}}));
}

struct OXASandboxTest : OXAProcessTest {
    OXASandboxTest() {
        connection.register_callback(IPConnection::CALLBACK_CONNECTED, [this](int reason) {
            if (reason == IPConnection::CONNECT_REASON_AUTO_RECONNECT)
                reconnected.put(true);
        });
    }

    // Writes a script onto the board, runs it and returns its output.
    std::string run(const std::string &script, const std::vector<std::string> &arguments = {}, State end = {3, 0}) {
        board.write_file("/usr/local/scripts/script", script, 0755);
        EXPECT_EQ(spawn("/usr/local/scripts/script", arguments, out, errors).error_code, 0);
        EXPECT_EQ(states.take(), end);
        return read(out) + read(errors);
    }
};

TEST_F(OXASandboxTest, RunsScriptsInItsFolder) {
    EXPECT_EQ(run("#!/usr/bin/env python2\nimport os, sys\n"
                  "print(sys.argv[1], os.getuid(), open('/etc/qn_image_version').read().strip())\n"
                  "open('/etc/hostname', 'w').write('changed')\nsys.exit(2)\n",
                  {"a b"}, {QuorbOXA::PROCESS_STATE_EXITED, 2}),
              "a b 0 1.14 (full)\n");
    EXPECT_EQ(board.read_file("/etc/hostname"), "changed");
    EXPECT_EQ(run("#!/bin/sh\nkill -11 $$\n", {}, {QuorbOXA::PROCESS_STATE_KILLED, 11}), "");
    EXPECT_EQ(run("#!/bin/sh\n/usr/bin/quorbd --version\ngcc --version | head -1\ncat /var/log/calls"),
              "2.3.2\ngcc (Raspbian 4.9.2-10) 4.9.2\ngcc --version\n");
    EXPECT_EQ(run("#!/usr/bin/env python2\nimport os, psutil\nos.chown('/tmp', 1000, 1000)\n"
                  "print(psutil.cpu_percent(0.1) < 100)\n"),
              "True\n");
}

TEST_F(OXASandboxTest, RunsPrograms) {
    const std::string log = "/home/qn/programs/greenhouse/log/continuous_stdout.log";
    const size_t length = board.read_file(log).size();
    const int greenhouse = oxa.get_list_item(oxa.get_programs(session).programs_list_id, 2, session).item_object_id;
    EXPECT_EQ(oxa.start_program(greenhouse), 0);
    EXPECT_TRUE(board.wait_for([&] { return board.read_file(log).size() > length; }));
    EXPECT_EQ(oxa.purge_program(greenhouse, cookie("greenhouse")), 0) << "while it runs";
    EXPECT_EQ(states.take(), State(QuorbOXA::PROCESS_STATE_KILLED, QuorbOXA::PROCESS_SIGNAL_KILL));
    EXPECT_TRUE(board.wait_for([&] { return !exists(board.folder() / "home/qn/programs/greenhouse"); }));
}

TEST_F(OXASandboxTest, SignalsScripts) {
    board.write_file("/endless", "#!/bin/sh\necho started\nsleep 1000\n", 0755);
    const int process = spawn("/endless", {}, out, errors).process_id;
    EXPECT_TRUE(board.wait_for([&] { return read(out) == "started\n"; }));
    for (auto [signal, state] : {std::pair(QuorbOXA::PROCESS_SIGNAL_STOP, QuorbOXA::PROCESS_STATE_STOPPED),
                                 {QuorbOXA::PROCESS_SIGNAL_CONTINUE, QuorbOXA::PROCESS_STATE_RUNNING},
                                 {QuorbOXA::PROCESS_SIGNAL_KILL, QuorbOXA::PROCESS_STATE_KILLED}}) {
        EXPECT_EQ(oxa.kill_process(process, signal), 0);
        EXPECT_EQ(states.take().first, state);
    }
}

TEST_F(OXASandboxTest, RestartsItsDaemonAndReadsExtensions) {
    std::string image(514, '\0');
    image.replace(2, 1, 1, 2);
    image.replace(102, 1, 1, 42);
    image.replace(402, 3, "\x20\xA1\x07");
    image.replace(406, 2, "e\x01");
    board.write_file("/tmp/new_eeprom_extension_0.conf", image);
    board.write_file("/tmp/new_eeprom_extension_1.conf", std::string("\x80\0\x40\xD8\x55\x02\xA1\x3F", 8));
    board.write_file("/restart", "#!/bin/sh\n/etc/init.d/quorbd restart\n", 0755);
    spawn("/restart", {}, out, errors);
    reconnected.take();
    EXPECT_EQ(board.read_file("/tmp/extension_position_0.conf"),
              "type = 2\naddress = 0\nbaudrate = 500000\nparity = e\nstopbits = 1\nslave_address = 42\n");
    EXPECT_EQ(board.read_file("/tmp/extension_position_1.conf"), "type = 4\nmac = 40:D8:55:02:A1:3F\n");
    EXPECT_EQ(oxa.keep_session_alive(session, 60), 0) << "sessions survive that";
}

TEST_F(OXASandboxTest, RebootsAndRunsItsBootJobs) {
    board.write_file("/etc/init.d/import",
                     "#!/bin/sh\nmkdir -p /home/qn/programs/new\n"
                     "echo 'custom.name = N\\u00e4w' >/home/qn/programs/new/program.conf\n"
                     "systemctl disable import\nrm /etc/init.d/import\n",
                     0755);
    board.write_file("/reboot", "#!/bin/sh\nsystemctl enable import\n/bin/systemctl reboot &\n", 0755);
    spawn("/reboot", {}, out, errors);
    reconnected.take();
    EXPECT_EQ(oxa.keep_session_alive(session, 60), QuorbOXA::ERROR_CODE_UNKNOWN_SESSION_ID);

    session = oxa.create_session(60).session_id;
    const int list = oxa.get_programs(session).programs_list_id;
    const int program = oxa.get_list_item(list, 3, session).item_object_id;
    EXPECT_EQ(text(oxa.get_program_identifier(program, session).identifier_string_id), "new");
    EXPECT_EQ(text(oxa.get_custom_program_option_value(program, string("name"), session).value_string_id), "N\u00e4w");
}

} // namespace
