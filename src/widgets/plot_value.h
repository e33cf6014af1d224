#pragma once

#include <chrono>
#include <concepts>
#include <optional>
#include <vector>

#include <QString>

// A plotted number. Remembers whether it was an integer: axis and legend then show integers, too.
class PlotValue {
public:
    template <std::integral T> PlotValue(T value) : number_(static_cast<double>(value)), is_integer_(true) {}
    template <std::floating_point T> PlotValue(T value) : number_(value), is_integer_(false) {}

    operator double() const { return number_; }
    bool is_integer() const { return is_integer_; }
    QString text() const; // "21" for an integer, "21.0" for a floating-point number

private:
    double number_;
    bool is_integer_;
};

// Passes the values of a plotted quantity from a tab to its plot. The plot fetches them on its own timer and places
// them at their time of arrival, so that late or bursty values don't distort the time axis.
class CurveValueWrapper {
public:
    using Clock = std::chrono::steady_clock;
    struct Sample {
        Clock::time_point time;
        PlotValue value;
    };

    CurveValueWrapper() = default;
    CurveValueWrapper(const CurveValueWrapper &) = delete; // the plot keeps a pointer to it
    CurveValueWrapper &operator=(const CurveValueWrapper &) = delete;

    // Ignores values that aren't finite, such as the result of a division by zero.
    void set_value(PlotValue value, Clock::time_point now = Clock::now());
    const std::optional<PlotValue> &value() const { return value_; }

    // Called by the plot, which locks the wrapper while stopped. A locked wrapper, like a new one, keeps no history.
    std::vector<Sample> take_history();
    void set_locked(bool locked);

private:
    std::optional<PlotValue> value_;
    std::vector<Sample> history_;
    bool locked_ = true;
};
