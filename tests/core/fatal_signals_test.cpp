#include "core/fatal_signals.h"

#include <gmock/gmock.h>

#include <csignal>

#include <QFile>
#include <QTemporaryDir>
#include <QtTest>

#include "core/failure.h"

using testing::AllOf;
using testing::HasSubstr;
using testing::KilledBySignal;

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

} // namespace

TEST(FatalSignals, TheProcessDiesOfItsSignalAndLeavesAReport) {
    const struct {
        void (*crash)();
        int signal;
        const char *function, *kind;
    } cases[] = {
        {read_null, SIGSEGV, "read_null", "\nSegmentation fault\n"},
        {overflow_stack_of_thread, SIGSEGV, "recurse", "\nSegmentation fault\n"},
        {throw_uncaught, SIGABRT, "throw_something", "\nstd::runtime_error: nobody catches this\n"},
        {std::abort, SIGABRT, "TestBody", "\nAborted\n"},
    };
    for (const auto &[crash, signal, function, kind] : cases) {
        const QTemporaryDir directory;
        const QString path = directory.filePath("report");
        const auto run = [&, crash = crash] {
            use_signal_stack();
            report_fatal_signals({"/bin/sh", "-c", "cat > $0.part && mv $0.part $0", path});
            crash();
        };
        EXPECT_EXIT(run(), KilledBySignal(signal), "");
        ASSERT_TRUE(QTest::qWaitFor([&] { return QFile::exists(path); }, 60'000)) << function;
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_THAT(file.readAll().toStdString(),
                    AllOf(testing::StartsWith(FATAL_NOTICE), HasSubstr(function), testing::EndsWith(kind)));
    }
}
