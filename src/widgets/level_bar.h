#pragma once

#include <QWidget>

// A horizontal bar that grows from green to red between two levels.
class LevelBar : public QWidget {
    Q_OBJECT

public:
    LevelBar(int low, int high, QWidget *parent = nullptr);

    void set_value(int value); // clamped to the two levels

protected:
    void paintEvent(QPaintEvent *event) override;

private:
    int low_;
    int high_;
    int value_;
};
