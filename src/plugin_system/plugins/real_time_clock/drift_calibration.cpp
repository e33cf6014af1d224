#include "plugin_system/plugins/real_time_clock/drift_calibration.h"

#include <cmath>

#include <QKeyEvent>

#include "core/job.h"
#include "core/numbers.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"
#include "widgets/value_control.h"

namespace real_time_clock {

constexpr double PPM_PER_STEP = 2.17;
constexpr double WORST_CRYSTAL = 20;    // ppm
constexpr double GOOD_DEVIATION = 0.25; // ppm
constexpr double GOOD_DURATION = 60;    // seconds

static const char *const MEASURING_TEXT[] = {
    "The Real-Time Clock time can deviate from the actual time due to the frequency deviation of its 32.768 kHz "
    "crystal. Even without compensation (factory default) the resulting time deviation should be at most <b>±20 "
    "ppm</b> (±52.6 seconds per month).",
    "This deviation can be calculated by comparing the same duration measured by the Real-Time Clock and the local "
    "clock of this computer, assuming that the local clock is accurate.",
    "For best results the configured offset should be set to <b>0 ppm</b> first and then a duration of at least <b>6 "
    "hours</b> should be measured. The deviation of the 10 min average should be less than <b>±0.25 ppm</b> (will turn "
    "from <font color=\"#FF0000\">red</font> to <font color=\"#008000\">green</font>) before the measured offset is "
    "applied as the configured offset.",
    "If the deviation of the 10 min average doesn't got down towards <b>±0.25 ppm</b> after several hours then your "
    "local clock might not be stable/accurate enough to be used for calibrating the Quorblet. Try a different "
    "computer.",
};
static const char *const CONFIGURING_TEXT[] = {
    "The Real-Time Clock can compensate for the frequency deviation of the crystal in <b>2.17 ppm</b> steps between "
    "-277.76 ppm (-128) and +275.59 ppm (127).",
    "Click the <b>Optimize</b> button to automatically choose the best offset value based on the currently measured "
    "offset. Click the <b>Save</b> button to save the new offset.",
    "<b>Warning:</b> If the measured offset is bigger than <b>±20 ppm</b> then it is probably wrong, because the "
    "crystal has a maximum specified offset of at most ±20 ppm. Configuring the offset to more than ±20 ppm will "
    "probably decrease the accuracy of the Real-Time Clock, instead of increasing it, under normal circumstances.",
};

// Returns e.g. "1:02:03.04" for two decimals. Further decimals are cut off.
static QString duration_text(double seconds, int decimals) {
    const qint64 microseconds = std::llround(std::abs(seconds) * 1e6); // rounded, since 0.29 is stored as 0.28999...
    const qint64 whole = microseconds / 1'000'000;
    const auto digits = [](qint64 number, int width) { return QString("%1").arg(number, width, 10, QChar('0')); };
    return QString("%1%2:%3:%4.%5")
        .arg(seconds < 0 ? "-" : "")
        .arg(whole / 3600)
        .arg(digits(whole / 60 % 60, 2), digits(whole % 60, 2), digits(microseconds % 1'000'000, 6).left(decimals));
}

// Red if the deviation is larger than that of any crystal.
static QString ppm_text(double ppm, int decimals) {
    const QString color = std::abs(ppm) <= WORST_CRYSTAL ? "" : " color=\"" + readable_name("#FF0000") + "\"";
    return QString("<font%1>%2 ppm</font>").arg(color, fixed(ppm, decimals));
}

template <size_t N> static void add_texts(QVBoxLayout *rows, const char *const (&texts)[N]) {
    for (const char *text : texts) {
        QString readable = text;
        for (const char *color : {"#FF0000", "#008000"})
            readable.replace(color, readable_name(color));
        auto *label = new QLabel(readable);
        label->setTextFormat(Qt::RichText);
        label->setWordWrap(true);
        rows->addWidget(label);
    }
}

DriftCalibration::DriftCalibration(PluginBase &tab, ClockDevice clock, LocalClock local)
    : CalibrationDialog(tab, clock.title, clock.set_offset_id), clock_(std::move(clock)), local_(std::move(local)) {
    setAttribute(Qt::WA_DeleteOnClose);
    auto *groups = new QWidget;
    auto *columns = new QHBoxLayout(groups); // stacked, they would be higher than many screens
    columns->setContentsMargins(0, 0, 0, 0);
    columns->addWidget(make_measured_group(), 2);
    columns->addWidget(make_configured_group(), 1);
    add(groups);
    add_close_button();
    resize(1060, 0);
    // Focuses the input, since Enter on "Close" would throw away hours of measuring.
    connect(this, &TabDialog::opened, new_offset_, [this] { new_offset_->setFocus(); });

    read_back(clock_.offset.read, [this](int offset) { show_configured(offset); });
    measure();
}

DriftCalibration::~DriftCalibration() {
    measurement_.request_stop();
}

// Ignores Escape, which would throw away hours of measuring.
void DriftCalibration::keyPressEvent(QKeyEvent *event) {
    if (!event->matches(QKeySequence::Cancel))
        CalibrationDialog::keyPressEvent(event);
}

QWidget *DriftCalibration::make_measured_group() {
    auto *group = new QGroupBox("Measured Offset");
    auto *rows = new QVBoxLayout(group);
    add_texts(rows, MEASURING_TEXT);
    rows->addStretch();

    auto *form = new QFormLayout;
    rows->addLayout(form);
    clock_duration_ = ::add_row(form, "Real-Time Clock Duration:", new QLabel(duration_text(0, 2)));
    local_duration_ = ::add_row(form, "Local Clock Duration:", new QLabel(duration_text(0, 6)));
    difference_ = ::add_row(form, "Difference:", new QLabel("0.000000 seconds"));
    measured_ = ::add_row(form, "Offset (10 min Average):", new QLabel("0.000 ppm (0.000 ppm ± 0.000 ppm)"));
    warning_ = ::add_row(form, "Latest Warning:", new QLabel);
    timeout_count_ = ::add_row(form, "Timeouts:", new QLabel);
    for (QLabel *label : {warning_, timeout_count_}) {
        for (QWidget *part : {static_cast<QWidget *>(label), form->labelForField(label)})
            part->setStyleSheet("font-weight: bold");
        show_row(label, false);
    }

    auto *restart_button = named(new QPushButton("Restart"));
    connect(restart_button, &QPushButton::clicked, this, &DriftCalibration::restart);
    rows->addWidget(restart_button);
    return group;
}

QWidget *DriftCalibration::make_configured_group() {
    auto *group = new QGroupBox("Configured Offset");
    auto *rows = new QVBoxLayout(group);
    add_texts(rows, CONFIGURING_TEXT);
    rows->addStretch();

    auto *form = new QFormLayout;
    rows->addLayout(form);
    current_ = ::add_row(form, "Current Offset:", new QLabel("0.00 ppm (0)"));
    new_offset_ = number(-128, 127, 0);
    new_ppm_ = new QLabel(ppm_text(0, 2));
    connect(new_offset_, qOverload<int>(&QSpinBox::valueChanged), new_ppm_,
            [this](int offset) { new_ppm_->setText(ppm_text(offset * PPM_PER_STEP, 2)); });
    auto *new_row = new QWidget;
    auto *columns = new QHBoxLayout(new_row);
    columns->setContentsMargins(0, 0, 0, 0);
    columns->addWidget(new_offset_);
    columns->addWidget(new_ppm_, 1);
    ::add_row(form, "New Offset:", new_row);
    new_offset_->setObjectName(control_name(new_offset_, "New Offset"));
    lock_during_calls(new_offset_);

    auto *buttons = new QHBoxLayout;
    rows->addLayout(buttons);
    const auto add_button = [&](const QString &text, void (DriftCalibration::*on_click)()) {
        auto *button = named(new QPushButton(text));
        connect(button, &QPushButton::clicked, this, on_click);
        lock_during_calls(button);
        buttons->addWidget(button);
    };
    add_button("Optimize", &DriftCalibration::optimize);
    add_button("Save", &DriftCalibration::save);
    return group;
}

void DriftCalibration::measure() {
    const DriftListener listener = {
        .measured = in_gui_thread(this, [this](double local, double clock) { show_measured(local, clock); }),
        .warned = in_gui_thread(this,
                                [this](const QString &text) {
                                    warning_->setText(text);
                                    show_row(warning_, true);
                                }),
        .timed_out = in_gui_thread(this,
                                   [this] {
                                       timeout_count_->setText(QString::number(++timeouts_));
                                       show_row(timeout_count_, true);
                                   }),
    };
    measurement_ = run_job(this, [get_timestamp = clock_.get_timestamp, local = local_, listener] {
        measure_drift([get_timestamp] { return double(get_timestamp()) / 1000; }, local, listener);
    });
}

void DriftCalibration::restart() {
    measurement_.request_stop();
    history_ = {};
    timeouts_ = 0;
    show_row(warning_, false);
    show_row(timeout_count_, false);
    show_measured(0, 0);
    measure();
}

void DriftCalibration::show_measured(double local_seconds, double clock_seconds) {
    clock_duration_->setText(duration_text(clock_seconds, 2));
    local_duration_->setText(duration_text(local_seconds, 6));
    difference_->setText(fixed(clock_seconds - local_seconds, 6) + " seconds");
    if (clock_seconds <= 0)
        return measured_->setText("undefined");

    const double ppm = 1'000'000 * (clock_seconds - local_seconds) / clock_seconds; // positive if the clock is fast
    history_.add(ppm);
    const double deviation = history_.standard_deviation();
    const bool good = deviation <= GOOD_DEVIATION && local_seconds > GOOD_DURATION;
    measured_->setText(QString("%1 ppm (%2 <font color=\"%3\">± %4 ppm</font>)")
                           .arg(fixed(ppm, 3), ppm_text(history_.mean(), 3),
                                readable_name(good ? "#008000" : "#FF0000"), fixed(deviation, 3)));
}

void DriftCalibration::show_configured(int offset) {
    if (!configured_)
        new_offset_->setValue(offset);
    configured_ = offset;
    current_->setText(ppm_text(offset * PPM_PER_STEP, 2) + QString(" (%1)").arg(offset));
}

void DriftCalibration::optimize() {
    const double offset = *configured_ + history_.mean() / PPM_PER_STEP;
    new_offset_->setValue(int(round_half_even(std::clamp(offset, -128.0, 127.0))));
}

void DriftCalibration::save() {
    const int offset = new_offset_->value();
    write([write = clock_.offset.write, offset] { write(checked<int8_t>(offset)); },
          [this, offset] {
              if (offset != configured_) // the measurement was made with the old offset
                  restart();
          });
}

} // namespace real_time_clock
