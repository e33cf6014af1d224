#pragma once

#include <gmock/gmock.h>

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QLineEdit>
#include <QSlider>
#include <QSpinBox>

#include "tests/support/tab_bench.h"

// Table-driven test that most device tabs use:
//
//     const TabCase CASES[] = {
//         {"voltage", {{"get_voltage", 12080}}, {"Voltage: 12.080 V"}},
//     };
//     INSTANTIATE_TEST_SUITE_P(Electrical, TabCases, testing::ValuesIn(CASES), tab_case_name);

// An action of the user in the tab, with the calls that the device must get and the texts that must be shown then.
struct Change {
    std::string control; // object name
    json value; // text of a combo box's item or line edit, number of a spin box or slider, state of a check box; null
                // for a button
    std::vector<TabBench::Call> written = {};
    QStringList shown = {};
};

// A device tab: the answers of its device, the texts shown for them, the calls written when it opens, and actions.
struct TabCase {
    std::string kind; // as in DeviceClass::url_part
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

// Waits until the labels, buttons, combo boxes, spin boxes and line edits of the window show all of these texts.
void expect_shown(const QWidget *window, const QStringList &expected);
void make_change(QWidget *window, const Change &change);
