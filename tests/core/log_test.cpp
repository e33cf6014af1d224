#include "core/log.h"

#include <gmock/gmock.h>

#include <QtGlobal>

TEST(Log, ErrorsGoToStandardErrorWithTimeAndPlace) {
    testing::internal::CaptureStderr();
    install_log();
    qWarning("too small a matter");
    qCritical("disk is full");
    qInstallMessageHandler(nullptr);
    EXPECT_THAT(testing::internal::GetCapturedStderr(),
                testing::MatchesRegex(
                    "[0-9]+-[0-9]+-[0-9]+ [0-9]+:[0-9]+:[0-9]+ <ERROR> <log_test.cpp:[0-9]+> disk is full\n"));
}
