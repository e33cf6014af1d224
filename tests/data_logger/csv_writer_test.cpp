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

TEST(CSVWriter, BeginsAnewWhenSomebodyHasMovedItsFile) {
    TemporaryDirectory directory;
    const std::string path = directory / "data.csv", moved = directory / "moved.csv";
    CSVWriter writer(path);
    writer.open();
    writer.write(SAMPLE);
    std::filesystem::rename(path, moved);
    writer.write(SAMPLE);
    writer.close();
    for (const std::string &file : {path, moved})
        EXPECT_EQ(read_text(file), std::string(HEADER) + ROW);
}

// Size limits in bytes: the first is reached in the 16th row, the second in the middle of the header.
class CSVFileOnAFullDisk : public testing::TestWithParam<rlim_t> {};
INSTANTIATE_TEST_SUITE_P(, CSVFileOnAFullDisk, testing::Values(1000, 10));

TEST_P(CSVFileOnAFullDisk, GoesOnWhenThereIsRoomAgain) {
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
    ASSERT_TRUE(events.wait_for("Writes again"));
    job.stop();
    job.join();

    ASSERT_EQ(events.messages().size(), 2u) << "each failure is told once";
    size_t lost = 0;
    ASSERT_EQ(
        sscanf(events.messages()[1].c_str(), "WARNING [Job:CSV-Writer] Writes again, %zu samples were lost", &lost), 1);
    EXPECT_GE(lost, total - 2 * WriterJob::QUEUE_LIMIT - 20);
    std::string expected = HEADER;
    for (size_t i = lost; i < total; ++i)
        expected += ROW;
    EXPECT_TRUE(read_text(path) == expected) << "whole rows, as many as were not lost";
}

TEST(CSVWriter, TellsWhatWasLostWhenTheDiskStaysFull) {
    EventRecorder events;
    WriterJob job(CSVWriter::JOB_NAME, std::make_unique<CSVWriter>("/dev/full"));
    job.start();
    for (int i = 0; i < 5; ++i)
        job.add(SAMPLE);
    job.stop();
    job.join();
    EXPECT_THAT(events.messages(),
                testing::ElementsAre("CRITICAL [Job:CSV-Writer] Could not write to /dev/full: No space left on device",
                                     "WARNING [Job:CSV-Writer] Ends, 5 samples were lost"));
}

TEST(CSVWriter, AFolderThatDoesNotExistEndsTheJobAtTheStart) {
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
            events.wait_for("[Job:Slow] Can't keep up, sampling waits for it");
    }
    EventRecorder &events;
    size_t &count;
};

TEST(WriterJob, WritesAllThatWasAddedEvenWhenItsQueueIsFull) {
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
