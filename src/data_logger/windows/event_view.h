#pragma once

#include <vector>

#include <QWidget>

class QCheckBox;
class QTextEdit;

// What the data logger does and what goes wrong, in the latest 1000 lines.
class EventView : public QWidget {
    Q_OBJECT

public:
    EventView();

signals:
    void warned(); // a warning or something worse has come

private:
    void show_lines(const std::vector<std::pair<QString, bool>> &lines);

    QTextEdit *text_debug_;
    QCheckBox *check_auto_scroll_;
};
