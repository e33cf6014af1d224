#pragma once

#include <functional>
#include <optional>
#include <utility>
#include <variant>
#include <vector>

#include <QAbstractButton>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDoubleSpinBox>
#include <QSpinBox>

#include "widgets/slider_spin.h"

// Shows a device's whole numbers in a unit that people use.
class DecimalSpinBox : public QDoubleSpinBox {
public:
    struct Range {
        double minimum, maximum;
        int decimals;
        double step;
        QString suffix;
    };

    // new DecimalSpinBox({0, 12, 3, 0.1, " V"}, 1000) shows 1234 mV as "1.234 V".
    DecimalSpinBox(const Range &range, int divisor, QWidget *parent = nullptr);

    qint64 device_value() const;
    void set_device_value(qint64 value);

protected:
    QValidator::State validate(QString &text, int &position) const override;

private:
    const int divisor_;
};

// Every widget that can stand for a device's number: by its item's data, the number itself, 0 or 1, or the checked
// button's id. Nothing else compiles.
using ValueControl =
    std::variant<QComboBox *, QSpinBox *, DecimalSpinBox *, SliderSpin *, QAbstractButton *, QButtonGroup *>;

QComboBox *choice(const QStringList &items, int first = 0); // items stand for first, first + 1 and so on
QComboBox *choice_of_values(const std::vector<std::pair<QString, int>> &items);
QSpinBox *number(int minimum, int maximum, int initial, const QString &suffix = {});
QCheckBox *flag(const QString &text);

std::optional<qint64> get_value(const ValueControl &control); // none if nothing is selected
// Shows the value, or what comes closest to it; a control with a selection then selects nothing. Everybody who listens
// to the control hears of a change.
void set_value(const ValueControl &control, qint64 value);
QWidget *widget_of(const ValueControl &control); // for a group of buttons the widget that they stand in

// Calls f when the user has set a value: at every step, or when editing is finished.
enum class Report { each_step, when_finished };
void on_change(const ValueControl &control, Report report, QObject *context, const std::function<void()> &f);

// A widget can be used while nobody forbids it: its device, another setting, a dialog that is open.
void forbid(QWidget *widget, const void *by, bool forbidden);
