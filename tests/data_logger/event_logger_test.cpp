#include <gmock/gmock.h>

#include "data_logger/support.h"

namespace {

TEST(EventLogger, GivesEachLoggerWhatItsLevelLetsThrough) {
    TemporaryDirectory directory;
    std::string path = directory / "events.log";
    write_text(path, "earlier\n");
    EventLogger::add_logger(std::make_shared<FileLogger>(EventLogger::INFO, path));
    EventRecorder events(EventLogger::ERROR);
    EventLogger::debug("fine");
    EventLogger::warning("hot");
    EventLogger::critical("fire");
    EventLogger::critical("private", "recorder");
    EventLogger::critical("nobody", "unknown");
    EXPECT_TRUE(EventLogger::remove_logger("FileLogger"));
    EXPECT_FALSE(EventLogger::remove_logger("FileLogger"));
    EventLogger::error("late");

    EXPECT_THAT(events.messages(), testing::ElementsAre("CRITICAL fire", "CRITICAL private", "ERROR late"));
    std::string time = "[0-9]{4}-[0-9]{2}-[0-9]{2} [0-9]{2}:[0-9]{2}:[0-9]{2},[0-9]{3}";
    EXPECT_THAT(read_text(path),
                testing::MatchesRegex("earlier\n" + time + " -     INFO - ###### NEW LOGGING SESSION STARTED ######\n" +
                                      time + " -  WARNING - hot\n" + time + " - CRITICAL - fire\n"));
}

TEST(EventLogger, RefusesWhatItCanNotUse) {
    EXPECT_THROW(FileLogger(EventLogger::INFO, "/missing/events.log"), std::system_error);
    EXPECT_THROW(EventLogger::find_level("loud"), std::out_of_range);
}

} // namespace
