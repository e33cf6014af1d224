#include "core/job.h"
#include "tests/support/soon.h"

#include <gmock/gmock.h>

#include <memory>
#include <semaphore>
#include <stdexcept>

#include <QtTest>

using testing::ElementsAre;

namespace {

class Jobs : public testing::Test {
protected:
    ~Jobs() override { wait_for_jobs(); }

    std::function<void()> note(const char *event) {
        return [this, event] {
            EXPECT_EQ(QThread::currentThread(), qApp->thread());
            events.push_back(event);
        };
    }

    QObject context;
    std::vector<std::string> events;
};

} // namespace

TEST_F(Jobs, ReportProgressAndThenOneResultInTheGuiThread) {
    const auto progress = in_gui_thread(&context, [this](int percent) { events.push_back(std::to_string(percent)); });
    run_job(
        &context,
        [progress] {
            EXPECT_NE(QThread::currentThread(), qApp->thread());
            progress(50);
            progress(100);
            return std::string("done");
        },
        [this](const std::string &result) { events.push_back(result); }, note("error"));
    ASSERT_TRUE(soon([&] { return events.size() == 3; }));

    run_job(
        &context, [] { throw std::runtime_error("disk full"); }, note("result"),
        [this](const Failure &failure) { events.push_back(failure.text().toStdString()); });
    ASSERT_TRUE(soon([&] { return events.size() == 4; }));
    EXPECT_THAT(events, ElementsAre("50", "100", "done", "disk full"));
}

TEST_F(Jobs, DontWaitForEachOther) {
    std::binary_semaphore second_ran(0);
    run_job(&context, [&] { second_ran.acquire(); }, note("first"));
    run_job(&context, [&] { second_ran.release(); });
    EXPECT_TRUE(soon([&] { return !events.empty(); }));
}

TEST_F(Jobs, AStoppedOneEndsAtItsNextCheckWithoutACallback) {
    std::binary_semaphore running(0), go_on(0);
    const auto progress = in_gui_thread(&context, note("progress"));
    auto job = run_job(
        &context,
        [&] {
            check_job();
            running.release();
            go_on.acquire();
            progress();
            check_job();
            events.push_back("went on");
        },
        note("result"), note("error"));
    running.acquire();
    job.request_stop();
    go_on.release();
    wait_for_jobs();
    QCoreApplication::processEvents();
    EXPECT_THAT(events, ElementsAre());
}

TEST_F(Jobs, ThoseOfADestroyedWindowFinishWithoutACallback) {
    auto window = std::make_unique<QObject>();
    std::binary_semaphore go_on(0), written(0);
    run_job(
        window.get(),
        [&] {
            go_on.acquire();
            check_job();
            written.release();
        },
        note("result"), note("error"));
    window.reset();
    go_on.release();
    written.acquire();
    wait_for_jobs();
    QCoreApplication::processEvents();
    EXPECT_THAT(events, ElementsAre());
}

TEST_F(Jobs, CleanUpWithinALimitedTime) {
    using namespace std::chrono_literals;
    std::binary_semaphore running(0), go_on(0);
    std::atomic<bool> ended = false;
    const auto work = [&] {
        go_on.acquire();
        ended = true;
    };
    auto job = run_job(&context, work);
    finish_clean_ups(1h); // returns at once, since no job is stopped or requires it
    EXPECT_FALSE(job.stop_requested());
    job.request_stop();
    finish_clean_ups(1ms);
    EXPECT_FALSE(ended);
    go_on.release();
    finish_clean_ups(1h);
    EXPECT_TRUE(ended);

    ended = false;
    job = run_job(&context, [&] {
        require_clean_up();
        running.release();
        while (!job_token().stop_requested())
            std::this_thread::yield();
        ended = true;
    });
    running.acquire();
    finish_clean_ups(1h);
    EXPECT_TRUE(ended);
}

TEST_F(Jobs, AreWaitedForEvenIfTheyBeginMeanwhile) {
    std::atomic<bool> ended = false;
    deliver(&context, [&] { run_job(&context, [&] { ended = true; }); });
    wait_for_jobs();
    EXPECT_TRUE(ended);
}
