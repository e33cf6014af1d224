#include <csignal>
#include <sys/resource.h>

#include <gmock/gmock.h>

#include "data_logger/csv_writer.h"
#include "data_logger/writer_job.h"
#include "support.h"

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

TEST(CSVWriter, ADiskThatFillsUpLeavesWholeRowsAndEndsOnlyTheJob) {
    TemporaryDirectory directory;
    std::string path = directory / "data.csv";
    EventRecorder events;
    auto old_handler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit old_limit;
    getrlimit(RLIMIT_FSIZE, &old_limit);
    rlimit limit{1000, old_limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);

    WriterJob job(CSVWriter::JOB_NAME, std::make_unique<CSVWriter>(path));
    job.start();
    for (size_t i = 0; i < 2 * WriterJob::QUEUE_LIMIT; ++i)
        job.add(SAMPLE); // neither hangs nor piles up
    job.stop();
    job.join();

    setrlimit(RLIMIT_FSIZE, &old_limit);
    std::signal(SIGXFSZ, old_handler);
    EXPECT_THAT(events.messages(),
                testing::Contains("CRITICAL [Job:CSV-Writer] Could not write to " + path + ": File too large"));
    std::string text = read_text(path);
    EXPECT_GT(text.size(), 900u);
    EXPECT_TRUE(text.ends_with(ROW));
}

TEST(CSVWriter, TellsWhyAFileCanNotBeWritten) {
    TemporaryDirectory directory;
    for (auto [path, error] : {std::pair{directory / "missing/data.csv", "File Path not found! -> "},
                               {std::string(), "File Path not found! -> "},
                               {std::string("/dev/full"), "Could not write to /dev/full: No space left on device"}}) {
        EventRecorder events;
        WriterJob job(CSVWriter::JOB_NAME, std::make_unique<CSVWriter>(path));
        job.start();
        job.join();
        std::string suffix = path == "/dev/full" ? "" : path;
        EXPECT_EQ(events.messages(), std::vector{"CRITICAL [Job:CSV-Writer] " + std::string(error) + suffix});
    }
}

// Writes nothing before the queue is full.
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
