#pragma once

#include <QStackedWidget>

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/monoflop.h"

// The inputs for the monoflops of many outputs, of which those of one show at a time. Tabs place the widgets.
class MonoflopEditor : public QObject {
public:
    MonoflopEditor(Monoflop &monoflop, const std::vector<Monoflop::Channel> &channels);

    void select(std::optional<int> channel, bool is_output = true);

    QStackedWidget *const values, *const times;
    QPushButton *const go; // is enabled while an output is selected

private:
    const std::vector<Monoflop::Channel> channels_;
    std::optional<int> selected_;
};

// A row with the editor and a selector of the channel, whose items carry its number. The selector starts empty.
QComboBox *add_monoflop_row(ControlRows &panel, MonoflopEditor &editor, const QString &value_label);
