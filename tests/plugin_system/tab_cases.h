#pragma once

#include <gmock/gmock.h>

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QSlider>
#include <QSpinBox>

#include "tests/support/tab_bench.h"

// The test that most device tabs need, as a table:
//
//     const TabCase CASES[] = {
//         {"voltage", {{"get_voltage", 12080}}, {"Voltage: 12.080 V"}},
//     };
//     INSTANTIATE_TEST_SUITE_P(Electrical, TabCases, testing::ValuesIn(CASES), tab_case_name);

// What a user does in the tab, and what the device is told.
struct Change {
    std::string control; // object name
    json value; // text of a combo box's item or line edit, number of a spin box or slider, state of a check box; null
                // for a button
    std::vector<TabBench::Call> written = {};
    QStringList shown = {};
};

// One tab: what its device answers, what is shown then, what opening the tab writes, and what changes write.
struct TabCase {
    std::string kind; // url part
    std::vector<TabBench::Call> answers;
    QStringList shown;
    std::vector<TabBench::Call> written_at_start = {};
    std::vector<Change> changes = {};
    std::array<uint8_t, 3> firmware = Placement().firmware;
};

class TabCases : public testing::TestWithParam<TabCase> {};

inline void PrintTo(const TabCase &c, std::ostream *os) {
    *os << c.kind;
}

inline std::string tab_case_name(const testing::TestParamInfo<TabCase> &info) {
    const auto &firmware = info.param.firmware;
    if (firmware == Placement().firmware)
        return info.param.kind;
    return info.param.kind + "_" + std::to_string(firmware[0]) + "_" + std::to_string(firmware[1]) + "_" +
           std::to_string(firmware[2]);
}

// Waits until the visible labels, buttons, combo boxes, spin boxes and line edits of the window have these texts.
void expect_shown(const QWidget *window, const QStringList &expected);
void make_change(QWidget *window, const Change &change);
