#include <cstring>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <gmock/gmock.h>

#include "tests/data_logger/support.h"
#include "tests/support/file_size_limit.h"

namespace {

TEST(EventLogger, FiltersMessagesByLevel) {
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

TEST(EventLogger, FollowsARotatedFile) {
    TemporaryDirectory directory;
    const std::string path = directory / "events.log", moved = directory / "moved.log";
    FileLogger logger(EventLogger::WARNING, path);
    logger.write(EventLogger::WARNING, "first");
    std::filesystem::rename(path, moved);
    logger.write(EventLogger::WARNING, "second");
    EXPECT_THAT(read_text(moved), testing::EndsWith("first\n"));
    EXPECT_THAT(read_text(path), testing::EndsWith("second\n"));
}

TEST(EventLogger, WritesOnlyWholeMessagesIfTheDiskIsFull) {
    TemporaryDirectory directory;
    const std::string path = directory / "events.log";
    FileLogger logger(EventLogger::WARNING, path);
    {
        FileSizeLimit full_disk(10);
        logger.write(EventLogger::WARNING, "lost");
    }
    logger.write(EventLogger::WARNING, "written");
    EXPECT_EQ(read_text(path).size(), std::strlen("2014-09-10 14:12:05,563 -  WARNING - written\n"));
}

TEST(EventLogger, DoesNotWaitForTheReaderOfAPipe) {
    TemporaryDirectory directory;
    const std::string path = directory / "pipe";
    mkfifo(path.c_str(), 0600);
    FileLogger logger(EventLogger::WARNING, path);
    logger.write(EventLogger::WARNING, "nobody reads this");
    const int reader = open(path.c_str(), O_RDONLY | O_NONBLOCK);
    logger.write(EventLogger::WARNING, "somebody reads this");
    char text[200] = {};
    EXPECT_GT(read(reader, text, sizeof(text) - 1), 0);
    EXPECT_TRUE(std::string(text).ends_with("WARNING - somebody reads this\n")) << text;
    for (int i = 0; i < 10'000; ++i)
        logger.write(EventLogger::WARNING, "more than a pipe holds");
    close(reader);
}

TEST(EventLogger, DoesNotWaitForAPausedConsole) {
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    const int console = dup(STDERR_FILENO);
    dup2(ends[1], STDERR_FILENO);
    ConsoleLogger logger(EventLogger::WARNING);
    for (int i = 0; i < 10'000; ++i)
        logger.write(EventLogger::WARNING, "more than a pipe holds");
    std::string text(100'000, 0);
    EXPECT_GT(read(ends[0], text.data(), text.size()), 0);
    logger.write(EventLogger::WARNING, "resumed");
    text.resize(size_t(read(ends[0], text.data(), text.size())));
    dup2(console, STDERR_FILENO);
    for (int descriptor : {ends[0], ends[1], console})
        close(descriptor);
    EXPECT_THAT(text, testing::EndsWith("WARNING - resumed\n"));
}

TEST(EventLogger, ThrowsForInvalidFilesAndLevels) {
    EXPECT_THROW(FileLogger(EventLogger::INFO, "/missing/events.log"), std::system_error);
    EXPECT_THROW(EventLogger::find_level("loud"), std::out_of_range);
}

} // namespace
