#include "core/exception_reporter.h"

#include <gmock/gmock.h>

#include <semaphore>

#include <QtTest>

#include "core/version.h"

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Replaces the reporter's window: stores the reports and answers them with the next choice.
class Reporter : public testing::Test {
protected:
    ~Reporter() override { set_latest_quorbv_version({}); }

    std::string next_report() {
        shown.acquire();
        return reports.back();
    }

    std::binary_semaphore shown{0};
    std::vector<std::string> reports;
    std::atomic<int> choice = 1;
    ExceptionReporter reporter{[this](const QByteArray &report, const std::stop_token &) {
        reports.push_back(report.toStdString());
        const int answer = choice;
        shown.release();
        return answer;
    }};
};

void fail(const char *text) {
    guard([text] { throw std::runtime_error(text); });
}

struct Signal {
    std::mutex mutex;
    std::condition_variable changed;
    bool given = false;
};

__attribute__((noinline)) void wait_for(Signal &signal) {
    std::unique_lock lock(signal.mutex);
    signal.changed.wait(lock, [&] { return signal.given; });
}

} // namespace

TEST_F(Reporter, ReportsTheErrorItsOriginAndTheSystem) {
    fail("no answer");
    const std::string report = next_report();
    EXPECT_THAT(report, StartsWith("<br/><br/><b>Your Quorb Viewer version is 2.4.20, however it is unknown if a newer "
                                   "version is available.</b> Please <a href="));
    EXPECT_THAT(report, HasSubstr(" before reporting this error.!!!Quorb Viewer 2.4.20 on\n"));
    EXPECT_THAT(report, HasSubstr(std::string("\nQt ") + qVersion() + "\nSystem language: "));
    EXPECT_TRUE(
        QRegularExpression("\n\nException raised at \\d{4}-\\d\\d-\\d\\dT\\d\\d:\\d\\d:\\d\\d\\.\\d{6}[+-]\\d\\d:\\d\\d"
                           "\nQuorb Viewer ran for 0:00:0\\d\\.\\d{6}\n\nStack trace")
            .match(QString::fromStdString(report))
            .hasMatch())
        << report;
    EXPECT_THAT(report, HasSubstr("std::runtime_error: no answer\n\nActive Threads:\n\nThread "));
    EXPECT_THAT(report, HasSubstr(" (Name: main):\n"));
    EXPECT_THAT(report, HasSubstr(" (Name: error reporter):\n"));
}

TEST_F(Reporter, ShowsNamesAndStacksOfOtherThreads) {
    Signal end;
    auto thread = start_thread("polling", [&] {
        fail("in a thread");
        wait_for(end);
    });
    const std::string report = next_report();
    {
        const std::lock_guard lock(end.mutex);
        end.given = true;
    }
    end.changed.notify_one();
    thread.join();
    const auto header = QRegularExpression("\n by (Thread \\d+ \\(Name: polling\\))\nStack trace")
                            .match(QString::fromStdString(report));
    ASSERT_TRUE(header.hasMatch()) << report;
    const std::size_t stack = report.find("\n\n" + header.captured(1).toStdString() + ":\n  ");
    ASSERT_NE(stack, std::string::npos) << report;
    EXPECT_THAT(report.substr(stack), HasSubstr("  wait_for ("));
}

TEST_F(Reporter, HintsAtANewerVersionOnly) {
    set_latest_quorbv_version({2, 5, 0});
    fail("old");
    EXPECT_THAT(next_report(),
                StartsWith("<br/><br/><b>Your Quorb Viewer version is 2.4.20, however 2.5.0 is "
                           "available.</b> Please update and try again before reporting this error.!!!"));
    set_latest_quorbv_version({2, 4, 20});
    fail("up to date");
    EXPECT_THAT(next_report(), StartsWith("!!!Quorb Viewer"));
}

TEST_F(Reporter, SuppressedErrorsAreNotShownAgain) {
    choice = 0;
    for (const char *text : {"first", "", "second"}) {
        fail(*text ? text : "first");
        if (*text)
            next_report();
    }
    ASSERT_EQ(reports.size(), 2u);
    EXPECT_THAT(reports[1], HasSubstr("runtime_error: second"));
}

TEST_F(Reporter, TheUserCanEndTheProgram) {
    choice = 3;
    fail("last");
    EXPECT_EQ(QCoreApplication::exec(), 1);
}

TEST_F(Reporter, AFatalErrorBeginsWithANotice) {
    try {
        throw std::runtime_error("no display");
    } catch (...) {
        reporter.show_fatal(Failure::current());
    }
    EXPECT_THAT(next_report(), StartsWith("!!!The following error is fatal. Exiting now.\n\nStack trace"));
    EXPECT_THAT(reports[0], EndsWith("\nstd::runtime_error: no display\n"));
}

TEST(ReporterEnd, DoesNotLeaveItsThreadBehind) {
    std::binary_semaphore shown(0);
    std::atomic<bool> ended = false;
    {
        const ExceptionReporter reporter([&](const QByteArray &, const std::stop_token &end) {
            shown.release();
            while (!end.stop_requested())
                std::this_thread::yield();
            ended = true;
            return 1;
        });
        fail("of a window that stays open");
        shown.acquire();
    }
    EXPECT_TRUE(ended);
}
