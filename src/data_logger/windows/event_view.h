#pragma once

#include <vector>

#include <QWidget>

class QCheckBox;
class QTextEdit;

// Shows the latest 1000 messages of the data logger.
class EventView : public QWidget {
    Q_OBJECT

public:
    EventView();

signals:
    void warned(); // a warning or an error was logged

private:
    void show_lines(const std::vector<std::pair<QString, bool>> &lines);

    QTextEdit *text_debug_;
    QCheckBox *check_auto_scroll_;
};
