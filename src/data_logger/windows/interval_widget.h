#pragma once

#include <nlohmann/json.hpp>

#include <QWidget>

class QComboBox;
class QSpinBox;

// Edits how often a value is sampled, in seconds or milliseconds.
class IntervalWidget : public QWidget {
public:
    explicit IntervalWidget(double seconds, QWidget *parent = nullptr);

    void set_interval(double seconds);
    nlohmann::json interval() const; // in seconds; an integer unless milliseconds are selected

    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    enum Unit { SECONDS, MILLISECONDS };

    QSpinBox *spin_interval_;
    QComboBox *combo_unit_;
};
