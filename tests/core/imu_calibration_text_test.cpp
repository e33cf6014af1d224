#include "core/imu_calibration_text.h"

#include <stdexcept>

#include <gtest/gtest.h>

using Calibrations = std::vector<ImuCalibration>;

TEST(ImuCalibrationText, ReadsRecordsAndIgnoresOtherLines) {
    const QString text = "# factory: a comment\r\n"
                         "\n"
                         "0: 1/2, 3/4 ,5/-6\r\n"
                         "2:1/1,1/1,1/1, what follows is ignored\n"
                         "1 : 1, 2, 3\n"
                         "1: 1: 2, 3, 4\n"
                         "6: 1, 2, 3\n"
                         "note: none\n"
                         "3: -32768, 32767, 0\n"
                         "5: 1, 2, 3, 20, 4, 5, 6, 40";
    EXPECT_EQ(parse_imu_calibration(text), (Calibrations{{0, {1, 3, 5, 2, 4, -6}},
                                                         {2, {1, 1, 1, 1, 1, 1}},
                                                         {3, {-32768, 32767, 0}},
                                                         {5, {1, 2, 3, 20, 4, 5, 6, 40}}}));
}

TEST(ImuCalibrationText, ReadsBackWhatItWrites) {
    const Calibrations calibrations{{0, {1, 2, 3, 4, 5, 6}}, {1, {-7, 8, -9}},        {2, {1, 1, 1, 1, 1, 1}},
                                    {3, {0, 0, 1}},          {4, {1, 1, 2, 3, 5, 8}}, {5, {1, 2, 3, 20, 4, 5, 6, 40}}};
    const QString text = format_imu_calibration(calibrations);
    EXPECT_EQ(parse_imu_calibration(text), calibrations);
    EXPECT_EQ(text.section('\n', 2, 5).toStdString(), "# Multiplier and Divider are written as \"mul/div\"\n"
                                                      "\n"
                                                      "0: 1/4, 2/5, 3/6\n"
                                                      "1: -7, 8, -9");
}

TEST(ImuCalibrationText, RejectsTheWholeTextForOneBadRecord) {
    for (const char *bad :
         {"1: 1, x, 3", "1: 1, 2", "1: 1, 2, 3.5", "1: 1, 2, 32768", "1: 1, 2,", "1: 1, 2, 0x10", "0: 1/1, 1/1, 1",
          "0: 1/1, 1/1, 1/0", "0: 1/1, 1/1, 1/65537", "0: 1/1, 1/1, 1/1/1", "5: 1, 2, 3, 20, 4, 5, 6"}) {
        EXPECT_THROW(parse_imu_calibration(QString("3: 1, 2, 3\n") + bad), std::invalid_argument) << bad;
    }
}

TEST(ImuCalibrationText, RejectsATextWithoutRecords) {
    for (const char *text : {"", "# 3: 1, 2, 3", "3 : 1, 2, 3"})
        EXPECT_THROW(parse_imu_calibration(text), std::invalid_argument) << text;
}
