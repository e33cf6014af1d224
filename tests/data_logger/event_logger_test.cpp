#include <cstring>

#include <fcntl.h>
#include <pty.h>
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

// Redirects standard error during its lifetime.
class StandardError {
public:
    explicit StandardError(int descriptor) { dup2(descriptor, STDERR_FILENO); }
    ~StandardError() {
        dup2(old_, STDERR_FILENO);
        close(old_);
    }

private:
    const int old_ = dup(STDERR_FILENO);
};

TEST(EventLogger, DoesNotWaitForAPausedConsole) {
    int pipe_ends[2], terminal_ends[2];
    ASSERT_EQ(pipe(pipe_ends), 0);
    ASSERT_EQ(openpty(&terminal_ends[0], &terminal_ends[1], nullptr, nullptr, nullptr), 0);
    for (const int *ends : {pipe_ends, terminal_ends}) {
        const int reader = ends[0], console = ends[1];
        fcntl(reader, F_SETFL, O_NONBLOCK);
        const StandardError redirection(console);
        ConsoleLogger logger(EventLogger::WARNING);
        for (int i = 0; i < 10'000; ++i)
            logger.write(EventLogger::WARNING, "more than a pipe or terminal holds");
        char text[100'000];
        while (read(reader, text, sizeof(text)) > 0) {
        }
        logger.write(EventLogger::WARNING, "resumed");
        const ssize_t size = read(reader, text, sizeof(text));
        EXPECT_THAT(std::string(text, size_t(std::max<ssize_t>(size, 0))),
                    testing::MatchesRegex("[\r\n]*[^\n]* -  WARNING - resumed\r?\n"));
        close(reader);
        close(console);
    }
}

TEST(EventLogger, ContinuesOnTheConsoleWhenTheDiskHasRoomAgain) {
    TemporaryDirectory directory;
    const int file = open((directory / "nohup.out").c_str(), O_CREAT | O_WRONLY | O_APPEND, 0600);
    const StandardError redirection(file);
    close(file);
    ConsoleLogger logger(EventLogger::WARNING);
    {
        FileSizeLimit full_disk(10);
        logger.write(EventLogger::WARNING, "lost");
    }
    logger.write(EventLogger::WARNING, "written");
    EXPECT_THAT(read_text(directory / "nohup.out"), testing::MatchesRegex("2[^\n]{9}2[^\n]* -  WARNING - written\n"));
}

TEST(EventLogger, ThrowsForInvalidFilesAndLevels) {
    EXPECT_THROW(FileLogger(EventLogger::INFO, "/missing/events.log"), std::system_error);
    EXPECT_THROW(EventLogger::find_level("loud"), std::out_of_range);
}

} // namespace
