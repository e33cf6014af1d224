#include "core/fatal_signals.h"

#include <gmock/gmock.h>

#include <csignal>

#include <QFile>
#include <QTemporaryDir>
#include <QtTest>

#include "core/failure.h"
#include "tests/support/soon.h"

using testing::AllOf;
using testing::EndsWith;
using testing::HasSubstr;
using testing::KilledBySignal;
using testing::StartsWith;

namespace {

void read_null() {
    volatile int *nothing = nullptr;
    *nothing = 1;
}

volatile bool for_ever = true;

__attribute__((noinline)) int recurse(int depth) {
    volatile char frame[1000] = {};
    return for_ever ? recurse(depth + 1) + frame[depth % 1000] : 0;
}

void overflow_stack_of_thread() {
    start_thread("deep", [] { recurse(0); }).join();
}

void throw_something() {
    throw std::runtime_error("nobody catches this");
}

void throw_uncaught() {
    std::thread(throw_something).join();
}

struct Crash {
    const char *name;
    void (*crash)();
    int signal;
    const char *function, *kind;
};

class FatalSignals : public testing::TestWithParam<Crash> {};

} // namespace

// The crash happens in a new process that runs this test again, up to the crash.
TEST_P(FatalSignals, EndTheProcessAndLeaveAReport) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const QTemporaryDir directory;
    if (!qEnvironmentVariableIsSet("REPORT_FILE"))
        qputenv("REPORT_FILE", directory.filePath("report").toUtf8());
    const auto run = [] {
        use_signal_stack();
        report_fatal_signals({"/bin/sh", "-c", "cat > $REPORT_FILE.part && mv $REPORT_FILE.part $REPORT_FILE"});
        GetParam().crash();
    };
    EXPECT_EXIT(run(), KilledBySignal(GetParam().signal), "");

    QFile file(qEnvironmentVariable("REPORT_FILE"));
    qunsetenv("REPORT_FILE");
    ASSERT_TRUE(soon([&] { return file.exists(); }));
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_THAT(file.readAll().toStdString(),
                AllOf(StartsWith(FATAL_NOTICE), HasSubstr(GetParam().function), EndsWith(GetParam().kind)));
}

INSTANTIATE_TEST_SUITE_P(All, FatalSignals,
                         testing::Values(Crash{"Null", read_null, SIGSEGV, "read_null", "\nSegmentation fault\n"},
                                         Crash{"StackOverflow", overflow_stack_of_thread, SIGSEGV, "recurse",
                                               "\nSegmentation fault\n"},
                                         Crash{"UncaughtException", throw_uncaught, SIGABRT, "throw_something",
                                               "\nstd::runtime_error: nobody catches this\n"},
                                         Crash{"Abort", std::abort, SIGABRT, "TestBody", "\nAborted\n"}),
                         [](const auto &info) { return info.param.name; });
