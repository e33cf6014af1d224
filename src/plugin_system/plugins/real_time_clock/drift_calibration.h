#pragma once

#include <optional>
#include <stop_token>

#include <QGroupBox>
#include <QLabel>
#include <QSpinBox>

#include "plugin_system/parts/access.h"
#include "plugin_system/parts/calibration_dialog.h"
#include "plugin_system/plugins/real_time_clock/drift.h"

namespace real_time_clock {

struct ClockDevice {
    QString title; // of the dialog
    std::function<int64_t()> get_timestamp;
    Access<int8_t> offset;
    int set_offset_id; // ID of the function that sets the offset
};

// While open, usually for hours, compares a clock with this computer's. The user can then correct the clock's speed.
class DriftCalibration : public CalibrationDialog {
public:
    DriftCalibration(PluginBase &tab, ClockDevice clock, LocalClock local = make_local_clock());
    ~DriftCalibration() override;

protected:
    void keyPressEvent(QKeyEvent *event) override;

private:
    QWidget *make_measured_group();
    QWidget *make_configured_group();

    void measure();
    void restart();
    void show_measured(double local_seconds, double clock_seconds);
    void show_configured(int offset);
    void optimize();
    void save();

    const ClockDevice clock_;
    const LocalClock local_;
    std::stop_source measurement_;
    DriftHistory history_;
    int timeouts_ = 0;
    std::optional<int> configured_; // offset, in steps of the clock

    QLabel *clock_duration_, *local_duration_, *difference_, *measured_, *warning_, *timeout_count_;
    QLabel *current_, *new_ppm_;
    QSpinBox *new_offset_;
};

} // namespace real_time_clock
