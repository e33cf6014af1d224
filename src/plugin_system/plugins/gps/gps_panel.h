#pragma once

#include <QPushButton>

#include "plugin_system/device_tab.h"
#include "plugin_system/plugins/gps/position_form.h"
#include "plugin_system/plugins/gps/texts.h"
#include "widgets/controls.h"
#include "widgets/value_row.h"

namespace gps {

// The values of a receiver, read together.
template <class Dev> struct Reading {
    typename Dev::Coordinates coordinates;
    typename Dev::Status status;
    typename Dev::Altitude altitude;
    typename Dev::Motion motion;
    typename Dev::DateTime date_time;
};

template <class Dev> Reading<Dev> read_receiver(const Dev &device) {
    return {device.get_coordinates(), device.get_status(), device.get_altitude(), device.get_motion(),
            device.get_date_time()};
}

// Determines from when on a value is shown, and which restarts of the receiver clear it.
enum class Known { always, until_cold_start, until_warm_start, since_fix };

// Shows the values of a receiver, and has buttons to restart it. For both generations.
template <class Dev> class GpsPanel : public QWidget {
public:
    using Text = std::function<QString(const Reading<Dev> &)>;

    GpsPanel(PluginBase &tab, const Dev &device, int period_ms, const QString &map_text)
        : tab_(tab),
          device_(device),
          period_ms_(period_ms),
          position_(new PositionForm(map_text)),
          state_(new QFormLayout) {
        auto *restarts = new QGridLayout;
        for (const char *text : {"Hot Start", "Warm Start", "Cold Start", "Factory Reset"}) {
            const int type = restarts->count();
            auto *button = named(new QPushButton(text));
            connect(button, &QPushButton::clicked, this, [this, type] { restart(type); });
            restarts->addWidget(button, type / 2, type % 2);
        }
        auto *rows = new QVBoxLayout(this);
        rows->addStretch();
        rows->addWidget(position_);
        rows->addSpacing(20);
        rows->addLayout(state_);
        rows->addSpacing(20);
        rows->addLayout(restarts);
        rows->addStretch();

        poll([device] { return read_receiver(device); }, [this](const auto &reading) { show_reading(reading); });
    }

    // Forms for the values that belong to the position, and for all others.
    QFormLayout *position() const { return position_->values(); }
    QFormLayout *state() const { return state_; }

    // Shows a value in the label, which keeps its present text until the value is known.
    void follow(QLabel *label, Known known, Text text) {
        values_.push_back({label, label->text(), known, std::move(text)});
    }
    void add(QFormLayout *form, const QString &label, const QString &initial, Known known, Text text) {
        follow(add_value_row(form, label, initial), known, std::move(text));
    }
    void add_altitude() {
        add(state_, "Altitude:", "Unknown", Known::since_fix, [](const Reading<Dev> &reading) {
            return altitude_text(reading.altitude.altitude, reading.altitude.geoidal_separation);
        });
    }
    void add_time(Qt::DateFormat format) {
        add(state_, "Time:", "Unknown", Known::until_cold_start, [format](const Reading<Dev> &reading) {
            return time_text(reading.date_time.date, reading.date_time.time, format);
        });
    }

    template <class G, class R> void poll(G getter, R on_result) {
        polls_.push_back(tab_.poll(std::move(getter), std::move(on_result), period_ms_));
    }
    // f is called for warm starts, cold starts and factory resets, to clear other values.
    void on_warm_start(std::function<void()> f) { on_warm_start_.push_back(std::move(f)); }

private:
    struct Value {
        QLabel *label;
        QString initial;
        Known known;
        Text text;
    };

    static bool has_fix(const typename Dev::Status &status) {
        if constexpr (requires { status.has_fix; })
            return status.has_fix;
        else
            return status.fix == Dev::FIX_2D_FIX || status.fix == Dev::FIX_3D_FIX;
    }

    void show_reading(const Reading<Dev> &reading) {
        // When the fix is lost, the position stays visible.
        const auto &coordinates = reading.coordinates;
        if (has_fix(reading.status) || position_->has_position())
            position_->show_position(Position{.latitude = {coordinates.latitude, coordinates.ns},
                                              .longitude = {coordinates.longitude, coordinates.ew}});
        for (const Value &value : values_) {
            if (value.known != Known::since_fix || position_->has_position())
                value.label->setText(value.text(reading));
        }
    }

    void restart(int type) {
        const auto call = [device = device_, type] { device.restart(type); };
        if (type == Dev::RESTART_TYPE_HOT_START)
            return tab_.queue(call, Ignore{}, OnFailure::report);

        // Pauses polling: an answer from before the restart would show the old fix again.
        for (CallbackEmulator *poll : polls_)
            poll->set_period(0);
        const auto resume = [this] {
            for (CallbackEmulator *poll : polls_)
                poll->set_period(tab_.is_started() ? period_ms_ : 0);
        };
        tab_.queue_for(this, call, resume, OnFailure::report, resume);

        position_->show_position({});
        const Known lost = type == Dev::RESTART_TYPE_WARM_START ? Known::until_warm_start : Known::until_cold_start;
        for (const Value &value : values_) {
            if (value.known >= lost)
                value.label->setText(value.initial);
        }
        for (const auto &f : on_warm_start_)
            f();
    }

    PluginBase &tab_;
    const Dev device_;
    const int period_ms_;
    PositionForm *const position_;
    QFormLayout *const state_;
    std::vector<Value> values_;
    std::vector<CallbackEmulator *> polls_;
    std::vector<std::function<void()>> on_warm_start_;
};

} // namespace gps
