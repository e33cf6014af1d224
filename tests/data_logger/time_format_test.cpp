#include <gtest/gtest.h>

#include "data_logger/time_format.h"

using namespace std::chrono_literals;

namespace {

class TimeFormat : public testing::Test {
protected:
    ~TimeFormat() override { set_zone("UTC"); }

    static void set_zone(const char *zone) { setenv("TZ", zone, true); }
    static std::string format(double seconds, std::string_view format, const std::string &pattern = "") {
        std::chrono::duration<double> time(seconds);
        auto micros = std::chrono::round<std::chrono::microseconds>(time);
        return format_time(std::chrono::system_clock::time_point(micros), format, pattern);
    }
};

TEST_F(TimeFormat, WritesTheSameInstantInEveryFormat) {
    set_zone("CET-1CEST");
    for (auto [name, text] : {std::pair{"de", "10.09.2014 14:12:05"},
                              {"de-msec", "10.09.2014 14:12:05,563"},
                              {"us", "09/10/2014 14:12:05"},
                              {"us-msec", "09/10/2014 14:12:05.563"},
                              {"iso", "2014-09-10T14:12:05+02:00"},
                              {"iso-msec", "2014-09-10T14:12:05.563+02:00"},
                              {"unix", "1410351125"},
                              {"unix-msec", "1410351125.563"},
                              {"strftime", "20140910_141205"},
                              {"unknown", "1410351125"}})
        EXPECT_EQ(format(1410351125.563, name, "%Y%m%d_%H%M%S"), text) << name;
}

TEST_F(TimeFormat, TakesTheOffsetOfTheInstantItself) {
    set_zone("CET-1CEST"); // the result must not depend on the season in which the test runs
    EXPECT_EQ(format(1420070400, "iso"), "2015-01-01T01:00:00+01:00");
    EXPECT_EQ(format(1435708800, "iso"), "2015-07-01T02:00:00+02:00");
    set_zone("NST3:30");
    EXPECT_EQ(format(1420070400, "iso"), "2014-12-31T20:30:00-03:30");
    set_zone("UTC");
    EXPECT_EQ(format(1420070400, "iso"), "2015-01-01T00:00:00+00:00");
}

TEST_F(TimeFormat, CarriesRoundedMillisecondsIntoTheSecond) {
    EXPECT_EQ(format(1420070399.9996, "iso-msec"), "2015-01-01T00:00:00.000+00:00");
    EXPECT_EQ(format(1420070399.9996, "unix-msec"), "1420070400.000");
    EXPECT_EQ(format(1420070399.9996, "unix"), "1420070399");
    EXPECT_EQ(format(5.007, "unix-msec"), "5.007");
}

TEST_F(TimeFormat, SurvivesAnyPattern) {
    EXPECT_EQ(format(0, "strftime", ""), "");
    EXPECT_EQ(format(0, "strftime", "100%"), "100%");
    EXPECT_EQ(format(0, "strftime", "%H\n"), "00\n");
    EXPECT_TRUE(format(0, "strftime", "%999999999d").starts_with("Error: "));
    EXPECT_TRUE(format(0, "strftime", std::string(5000, 'x')).starts_with("Error: "));
}

} // namespace
