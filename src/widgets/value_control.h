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

// Shows an integer value of a device as a decimal number in a common unit.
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

// A control for an integer value of a device. The value is the selected item's data, the number itself, 0 or 1, or the
// checked button's id.
using ValueControl =
    std::variant<QComboBox *, QSpinBox *, DecimalSpinBox *, SliderSpin *, QAbstractButton *, QButtonGroup *>;

QComboBox *choice(const QStringList &items, int first = 0); // the values are first, first + 1 and so on
QComboBox *choice_of_values(const std::vector<std::pair<QString, int>> &items);
QSpinBox *number(int minimum, int maximum, int initial, const QString &suffix = {});
QCheckBox *flag(const QString &text);

std::optional<qint64> get_value(const ValueControl &control); // nullopt if nothing is selected
// Shows the value or the nearest one in range. Combo boxes and button groups without a matching item select nothing.
// The control emits its signals if it changes.
void set_value(const ValueControl &control, qint64 value);
QWidget *widget_of(const ValueControl &control); // for a button group, the parent of the buttons

// on_change() calls f whenever the value changes, or, for spin boxes with when_finished, when editing ends.
enum class Report { each_step, when_finished };
void on_change(const ValueControl &control, Report report, QObject *context, const std::function<void()> &f);

// A widget is enabled while no caller forbids it. by identifies the caller, such as another setting or an open dialog.
void forbid(QWidget *widget, const void *by, bool forbidden);
