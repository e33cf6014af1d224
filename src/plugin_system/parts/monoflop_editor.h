#pragma once

#include <QStackedWidget>

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/monoflop.h"

// Inputs for the monoflops of many outputs, shown for one output at a time. Tabs place the widgets.
class MonoflopEditor : public QObject {
public:
    MonoflopEditor(Monoflop &monoflop, const std::vector<Monoflop::Channel> &channels);

    void select(std::optional<int> channel, bool is_output = true);

    QStackedWidget *const values, *const times;
    QPushButton *const go; // enabled while an output is selected

private:
    const std::vector<Monoflop::Channel> channels_;
    std::optional<int> selected_;
};

// Adds a row with the editor and a selector for the channel. The caller adds the items, with the channel as item data.
QComboBox *add_monoflop_row(ControlRows &panel, MonoflopEditor &editor, const QString &value_label);
