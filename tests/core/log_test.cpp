#include "core/log.h"

#include <gmock/gmock.h>

#include <QtGlobal>

TEST(Log, ErrorsGoToStandardErrorWithTimeAndPlace) {
    testing::internal::CaptureStderr();
    const QtMessageHandler handler = qInstallMessageHandler(nullptr);
    install_log();
    qWarning("too small a matter");
    qCritical("disk is full");
    qInstallMessageHandler(handler);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::MatchesRegex(
                    "[0-9]+-[0-9]+-[0-9]+ [0-9]+:[0-9]+:[0-9]+ <ERROR> <log_test.cpp:[0-9]+> disk is full\n"));
}

// Other programs parse the log. The test needs a new process, because a process reads LC_ALL only when it starts.
TEST(Log, HasTheSameDigitsInEveryCountry) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const QByteArray locale = qgetenv("LC_ALL");
    qputenv("LC_ALL", "fa_IR.UTF-8");
    const auto fail = [] {
        install_log();
        qCritical("disk is full");
        std::exit(0);
    };
    EXPECT_EXIT(fail(), testing::ExitedWithCode(0), "[0-9]+-[0-9]+-[0-9]+ [0-9]+:[0-9]+:[0-9]+ <ERROR>");
    qputenv("LC_ALL", locale);
}
