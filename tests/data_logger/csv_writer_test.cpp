#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <gmock/gmock.h>

#include "data_logger/csv_writer.h"
#include "data_logger/writer_job.h"
#include "tests/data_logger/support.h"
#include "tests/support/file_size_limit.h"

namespace {

const CSVData SAMPLE{"10:00", "Temperature Quorblet", "abc", "Temperature", "2150", "°C/100"};
constexpr const char *HEADER = "TIME;NAME;UID;VAR;RAW;UNIT\r\n";
constexpr const char *ROW = "10:00;Temperature Quorblet;abc;Temperature;2150;°C/100\r\n";

void write_samples(const std::string &path, const std::vector<CSVData> &samples) {
    CSVWriter writer(path);
    writer.open();
    for (const CSVData &sample : samples)
        writer.write(sample);
    writer.close();
}

TEST(CSVWriter, AppendsRunsBelowOneHeader) {
    TemporaryDirectory directory;
    write_samples(directory / "data.csv", {SAMPLE});
    write_samples(directory / "data.csv", {SAMPLE});
    EXPECT_EQ(read_text(directory / "data.csv"), std::string(HEADER) + ROW + ROW);
}

TEST(CSVWriter, QuotesOnlyWhereNeeded) {
    TemporaryDirectory directory;
    std::vector<CSVData> samples;
    for (const char *raw : {"a b,'c'", "a;b", "say \"hi\"", "1\r", "2\n", ""})
        samples.push_back({"", "", "", "", raw, ""});
    write_samples(directory / "data.csv", samples);
    EXPECT_EQ(read_text(directory / "data.csv"), std::string(HEADER) + ";;;;a b,'c';\r\n"
                                                                       ";;;;\"a;b\";\r\n"
                                                                       ";;;;\"say \"\"hi\"\"\";\r\n"
                                                                       ";;;;\"1\r\";\r\n"
                                                                       ";;;;\"2\n\";\r\n"
                                                                       ";;;;;\r\n");
}

TEST(CSVWriter, StartsANewLineBelowAnUnfinishedRow) {
    TemporaryDirectory directory;
    write_text(directory / "data.csv", std::string(HEADER) + "10:00;Temp");
    write_samples(directory / "data.csv", {SAMPLE});
    EXPECT_EQ(read_text(directory / "data.csv"), std::string(HEADER) + "10:00;Temp\r\n" + ROW);
}

TEST(CSVWriter, CompletesAHeaderInAFileThatCannotBeCut) {
    const int file = memfd_create("append-only", MFD_ALLOW_SEALING);
    ASSERT_EQ(fcntl(file, F_ADD_SEALS, F_SEAL_SHRINK), 0);
    const std::string path = "/proc/self/fd/" + std::to_string(file);
    CSVWriter writer(path);
    {
        FileSizeLimit full_disk(10);
        writer.open();
    }
    writer.write(SAMPLE);
    EXPECT_EQ(read_text(path), std::string(HEADER) + ROW);
    ::close(file);
}

// The ways in which a file is rotated, and what happens to its folder.
TEST(CSVWriter, FollowsARotatedFile) {
    namespace fs = std::filesystem;
    TemporaryDirectory directory;
    const std::string folder = directory / "folder", path = folder + "/data.csv", moved = directory / "moved";
    const std::string rows = std::string(HEADER) + ROW;
    fs::create_directory(folder);
    EventRecorder events;
    CSVWriter writer(path);
    writer.open();
    writer.write(SAMPLE);
    const auto expect_new_file = [&](const char *how) {
        writer.write(SAMPLE);
        EXPECT_EQ(read_text(path), rows) << how;
        EXPECT_EQ(events.messages(),
                  std::vector{"WARNING Reopened " + path + ", since it was moved, deleted or truncated"})
            << how;
        events.clear();
    };

    fs::rename(path, moved);
    expect_new_file("moved");
    EXPECT_EQ(read_text(moved), rows);
    fs::remove(path);
    expect_new_file("deleted");
    fs::resize_file(path, 0);
    expect_new_file("truncated");
    fs::rename(path, moved);
    write_text(path, "");
    expect_new_file("replaced by an empty file");

    fs::rename(folder, moved + "_folder");
    EXPECT_THROW(writer.write(SAMPLE), std::system_error);
    fs::create_directory(folder);
    expect_new_file("folder replaced");
    fs::remove_all(folder);
    EXPECT_THROW(writer.write(SAMPLE), std::system_error);
    fs::rename(moved + "_folder", folder);
    writer.write(SAMPLE);
    EXPECT_EQ(read_text(path), rows + ROW);
}

TEST(CSVWriter, KeepsRowsWholeWhenTheReaderOfAPipePauses) {
    TemporaryDirectory directory;
    const std::string path = directory / "pipe";
    mkfifo(path.c_str(), 0600);
    CSVWriter writer(path, std::chrono::milliseconds(10));
    writer.open();
    EXPECT_THROW(writer.write(SAMPLE), std::runtime_error) << "no reader";

    const int reader = ::open(path.c_str(), O_RDONLY | O_NONBLOCK);
    const CSVData long_sample{"", "", "", "", std::string(200'000, 'x'), ""}; // more than a pipe holds
    std::string text;
    for (const CSVData &sample : {SAMPLE, long_sample, SAMPLE}) {
        for (bool written = false; !written;) {
            for (int i = 0; i < 2 && !written; ++i) { // the reader may pause for longer than one retry
                try {
                    writer.write(sample);
                    written = true;
                } catch (const std::runtime_error &error) {
                    EXPECT_EQ(error.what(), "No program reads from " + path);
                }
            }
            char buffer[100'000];
            for (ssize_t size; (size = read(reader, buffer, sizeof(buffer))) > 0;)
                text.append(buffer, size_t(size));
        }
    }
    ::close(reader);
    EXPECT_TRUE(text == std::string(HEADER) + ROW + ";;;;" + long_sample.raw_data + ";\r\n" + ROW);
}

// Size limits in bytes: the first is reached in the 16th row, the second in the middle of the header.
class CSVFileOnAFullDisk : public testing::TestWithParam<rlim_t> {};
INSTANTIATE_TEST_SUITE_P(, CSVFileOnAFullDisk, testing::Values(1000, 10));

TEST_P(CSVFileOnAFullDisk, ContinuesWhenThereIsRoomAgain) {
    TemporaryDirectory directory;
    std::string path = directory / "data.csv";
    EventRecorder events;
    WriterJob job(CSVWriter::JOB_NAME, std::make_unique<CSVWriter>(path));
    const size_t total = 3 * WriterJob::QUEUE_LIMIT;
    {
        FileSizeLimit full_disk(GetParam());
        job.start();
        for (size_t i = 0; i < 20; ++i)
            job.add(SAMPLE);
        EXPECT_TRUE(events.wait_for("CRITICAL [Job:CSV-Writer] Could not write to " + path + ": File too large"));
        for (size_t i = 20; i < total; ++i)
            job.add(SAMPLE); // must neither block nor fill the memory
    }
    ASSERT_TRUE(events.wait_for("Resumed"));
    job.stop();
    job.join();

    ASSERT_EQ(events.messages().size(), 2u) << "each failure is logged once";
    size_t lost = 0;
    ASSERT_EQ(sscanf(events.messages()[1].c_str(), "WARNING [Job:CSV-Writer] Resumed, %zu samples were lost", &lost),
              1);
    EXPECT_GE(lost, total - 2 * WriterJob::QUEUE_LIMIT - 20);
    std::string expected = HEADER;
    for (size_t i = lost; i < total; ++i)
        expected += ROW;
    EXPECT_TRUE(read_text(path) == expected) << "whole rows, as many as were not lost";
}

TEST(CSVWriter, ReportsLostSamplesWhenTheDiskStaysFull) {
    EventRecorder events;
    WriterJob job(CSVWriter::JOB_NAME, std::make_unique<CSVWriter>("/dev/full"));
    job.start();
    for (int i = 0; i < 5; ++i)
        job.add(SAMPLE);
    job.stop();
    job.join();
    EXPECT_THAT(events.messages(),
                testing::ElementsAre("CRITICAL [Job:CSV-Writer] Could not write to /dev/full: No space left on device",
                                     "WARNING [Job:CSV-Writer] Stopped, 5 samples were lost"));
}

TEST(CSVWriter, EndsTheJobIfTheFolderDoesNotExist) {
    TemporaryDirectory directory;
    for (const std::string &path : {directory / "missing/data.csv", std::string()}) {
        EventRecorder events;
        WriterJob job(CSVWriter::JOB_NAME, std::make_unique<CSVWriter>(path));
        job.start();
        job.join();
        EXPECT_EQ(events.messages(), std::vector{"CRITICAL [Job:CSV-Writer] File Path not found! -> " + path});
    }
}

// Blocks at the first sample until the queue is full.
struct SlowSink : SampleSink {
    SlowSink(EventRecorder &events, size_t &count) : events(events), count(count) {}
    void write(const CSVData &) override {
        if (count++ == 0)
            events.wait_for("[Job:Slow] Cannot keep up, so sampling slows down");
    }
    EventRecorder &events;
    size_t &count;
};

TEST(WriterJob, WritesAllSamplesEvenIfItsQueueWasFull) {
    EventRecorder events;
    size_t count = 0;
    const size_t total = 2 * WriterJob::QUEUE_LIMIT + 10;
    {
        WriterJob job("Slow", std::make_unique<SlowSink>(events, count));
        job.start();
        for (size_t i = 0; i < total; ++i)
            job.add(SAMPLE);
    }
    EXPECT_EQ(count, total);
    EXPECT_EQ(events.messages().size(), 1u);
}

} // namespace
