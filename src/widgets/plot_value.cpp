#include "widgets/plot_value.h"

#include <cmath>
#include <utility>

#include "core/numbers.h"

QString PlotValue::text() const {
    return is_integer_ ? fixed(number_, 0) : shortest(number_);
}

void CurveValueWrapper::set_value(PlotValue value, Clock::time_point now) {
    if (!std::isfinite(value))
        return;
    value_ = value;
    if (!locked_)
        history_.push_back({now, value});
}

std::vector<CurveValueWrapper::Sample> CurveValueWrapper::take_history() {
    return std::exchange(history_, {});
}

void CurveValueWrapper::set_locked(bool locked) {
    history_.clear();
    locked_ = locked;
}
