#pragma once

#include <chrono>
#include <concepts>
#include <optional>
#include <vector>

#include <QString>

// A plotted number. It remembers whether it was whole: axis and legend then show whole numbers.
class PlotValue {
public:
    template <std::integral T> PlotValue(T value) : number_(static_cast<double>(value)), is_integer_(true) {}
    template <std::floating_point T> PlotValue(T value) : number_(value), is_integer_(false) {}

    operator double() const { return number_; }
    bool is_integer() const { return is_integer_; }
    QString text() const; // "21" for a whole number, "21.0" for a real one

private:
    double number_;
    bool is_integer_;
};

// Where a tab puts each new value of a plotted quantity. The plot fetches the values on its own timer and places
// them at the time of their arrival, so that late or bursty values don't distort the time axis.
class CurveValueWrapper {
public:
    using Clock = std::chrono::steady_clock;
    struct Sample {
        Clock::time_point time;
        PlotValue value;
    };

    CurveValueWrapper() = default;
    CurveValueWrapper(const CurveValueWrapper &) = delete; // the plot knows it by its address
    CurveValueWrapper &operator=(const CurveValueWrapper &) = delete;

    // Ignores what isn't finite, such as the result of a division by zero.
    void set_value(PlotValue value, Clock::time_point now = Clock::now());
    const std::optional<PlotValue> &value() const { return value_; }

    // For the plot. While locked, as it is until a plot runs, a wrapper keeps no history.
    std::vector<Sample> take_history();
    void set_locked(bool locked);

private:
    std::optional<PlotValue> value_;
    std::vector<Sample> history_;
    bool locked_ = true;
};
