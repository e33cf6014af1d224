#include "oxa/board/session.h"

#include <gtest/gtest.h>

#include <QtTest>

#include "oxa/board/process.h"
#include "oxa/board/text.h"
#include "tests/oxa/board/board_client.h"
#include "tests/support/soon.h"

using namespace oxa;

TEST(BoardError, NamesTheCode) {
    EXPECT_STREQ(BoardError("Could not open", 121).what(), "Could not open: E_ACCESS_DENIED (121)");
    EXPECT_STREQ(BoardError("Could not open", 131).what(), "Could not open: <unknown> (131)");
}

TEST(Session, ReleasesAnObjectWithItsLastHandle) {
    BoardClient client;
    {
        const Object text = on_board(client.session, "text");
        const std::vector<Object> copies(5, text);
        std::thread([copies] {}).join();
        EXPECT_EQ(client.board.references(), 1);
        EXPECT_EQ(text_of(text), "text");
    }
    EXPECT_TRUE(client.holds(0));
    EXPECT_EQ(client.board.calls("release_object_unchecked").size(), 1);
}

TEST(Session, ReleasesAllObjectsWhenItEnds) {
    BoardClient client;
    EXPECT_EQ(client.board.sessions(), 1);
    {
        const Object text = on_board(client.session.fresh(), "text");
        EXPECT_EQ(client.board.sessions(), 2);
        EXPECT_EQ(text_of(text), "text");
    }
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.sessions() == 1; }));

    // The answer with the id of the new text is lost.
    client.connection.set_timeout(0.1);
    client.board.fail("allocate_string", {.no_answer = true});
    EXPECT_EQ(text_of(on_board(client.session.fresh(), "text")), "text");
    EXPECT_EQ(client.time_outs, 1);
    EXPECT_TRUE(client.holds(0));
}

TEST(Session, RefusesRequestsAfterItsEnd) {
    BoardClient client;
    const auto text = std::make_unique<Object>(on_board(client.session, "text"));
    const auto fresh_text = std::make_unique<Object>(on_board(client.session.fresh(), "text"));

    std::atomic<bool> waits = false;
    std::thread job([&] {
        EXPECT_THROW(client.session.wait(1min,
                                         [&] {
                                             waits = true;
                                             return false;
                                         }),
                     Error);
    });
    while (!waits)
        std::this_thread::yield();
    client.session.expire();
    client.session.expire();
    job.join();
    EXPECT_THROW(text_of(*text), Error);
    EXPECT_THROW(client.session.fresh(), Error);
}

TEST(Session, ExpiresOnceAndReleasesNothingAfterwards) {
    BoardClient client;
    auto text = std::make_unique<Object>(on_board(client.session, "text"));
    auto fresh_text = std::make_unique<Object>(on_board(client.session.fresh(), "text"));
    client.session.expire();
    client.session.expire();
    text.reset();
    fresh_text.reset();
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.sessions() == 0; }));
    EXPECT_EQ(client.board.calls("expire_session_unchecked").size(), 2);
    EXPECT_EQ(client.board.calls("release_object_unchecked").size(), 0);
    EXPECT_EQ(client.time_outs, 0);
}

TEST(Session, KeepsTheCallbacksOfItsSuccessor) {
    BoardClient client;
    auto old = std::make_unique<Session>(client.device);
    old->expire();
    const Session next(client.device);
    old.reset();
    EXPECT_FALSE(read_file(next, "/etc/hostname").isEmpty()); // needs the callbacks of the new session
}

TEST(Session, ReportsChangesInTheGuiThread) {
    BoardClient client;
    client.board.set_run("sleep", {.ends = simulated_oxa::CannedRun::Ends::when_killed});
    const File null = File::open(client.session, "/dev/null");
    const Process process = Process::start(client.session, {"/bin/sleep"}, ROOT, {null, null, null});
    QObject context;
    int first = 0, second = 0;
    auto listener = process.on_change(&context, [&] { first++; });
    const auto other_listener = process.on_change(&context, [&] {
        EXPECT_EQ(QThread::currentThread(), qApp->thread());
        second++;
    });
    process.kill(QuorbOXA::PROCESS_SIGNAL_STOP);
    EXPECT_TRUE(soon([&] { return first == 1 && second == 1; }));

    process.kill();
    process.state(); // the report has arrived by now, but the GUI thread hasn't processed it
    listener.reset();
    EXPECT_TRUE(soon([&] { return second == 2; }));
    EXPECT_EQ(first, 1);
}

TEST(SessionKeeper, GivesUpASilentBoardAfterTheTimeOut) {
    BoardClient client;
    client.connection.set_timeout(0.05);
    int lost = 0;
    {
        SessionKeeper keeper(client.session, 10ms, 2s);
        QObject::connect(&keeper, &SessionKeeper::lost, [&] { lost++; });
        EXPECT_TRUE(client.board.wait_for([&] { return client.board.calls("keep_session_alive").size() >= 3; }));
        client.board.fail("keep_session_alive", {.error_code = QuorbOXA::ERROR_CODE_UNKNOWN_ERROR, .times = 3});
        client.board.fail("keep_session_alive", {.no_answer = true, .times = 1}, 5);
        EXPECT_TRUE(soon([&] { return client.time_outs == 1; }));
        EXPECT_EQ(lost, 0) << "any answer will do, and a single one may be missing";

        client.board.device().misbehave({.silent = true}, "keep_session_alive");
        EXPECT_TRUE(soon([&] { return lost == 1; }));
        const int time_outs = client.time_outs;
        QTest::qWait(200);
        EXPECT_EQ(lost, 1);
        EXPECT_LE(client.time_outs, time_outs + 1) << "it has given up";
        EXPECT_EQ(client.board.sessions(), 1);
    }
    EXPECT_TRUE(client.board.wait_for([&] { return client.board.sessions() == 0; }));
}

TEST(SessionKeeper, NoticesThatTheBoardHasForgottenTheSession) {
    BoardClient client;
    SessionKeeper keeper(client.session, 10ms);
    QSignalSpy lost(&keeper, &SessionKeeper::lost);
    client.board.fail("keep_session_alive", {.error_code = QuorbOXA::ERROR_CODE_UNKNOWN_SESSION_ID});
    EXPECT_TRUE(lost.wait());
}
