#include "widgets/plot_widget.h"

#include <algorithm>
#include <stdexcept>

#include <QBoxLayout>
#include <QSpinBox>
#include <QTimer>

#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"
#include "widgets/plot_area.h"
#include "widgets/readable_color.h"

namespace {

constexpr double REPEAT_LAST_AFTER = 0.5; // seconds

QIcon color_bar(const QColor &color) {
    QIcon icon;
    for (const int ratio : {1, 2, 3}) {
        QPixmap bar(QSize(10, 2) * ratio);
        bar.setDevicePixelRatio(ratio);
        bar.fill(color);
        icon.addPixmap(bar);
    }
    return icon;
}

} // namespace

ValueFormatter plain_text(const QString &unit) {
    return [unit](PlotValue value) { return value.text() + unit; };
}

PlotWidget::PlotWidget(const QString &y_scale_title_text, std::vector<CurveConfig> curve_configs,
                       const PlotOptions &options, QWidget *parent)
    : QWidget(parent),
      configs_(std::move(curve_configs)),
      key_(options.key),
      update_interval_(options.update_interval),
      plot_(new Plot(y_scale_title_text, configs_, options, this)),
      newest_(configs_.size()) {
    if (update_interval_ >= REPEAT_LAST_AFTER)
        throw std::invalid_argument("the update interval of a plot must be below 0.5 s");

    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    auto *top_row = new QHBoxLayout;
    rows->addLayout(top_row);
    auto *plot_row = new QHBoxLayout;
    plot_row->addWidget(plot_, 1);
    rows->addLayout(plot_row, 1);

    if (!options.clear_button) {
        auto *button = named(new QToolButton, "Clear Graph");
        button->setText("Clear Graph");
        button->setAccessibleName("Clear Graph " + y_scale_title_text); // a tab may have several plots
        connect(button, &QToolButton::clicked, this, &PlotWidget::clear_clicked);
        top_row->addWidget(button);
        top_row->addStretch();
    } else if (*options.clear_button) {
        connect(*options.clear_button, &QAbstractButton::clicked, this, &PlotWidget::clear_clicked);
    }

    QBoxLayout *key_layout = top_row;
    if (key_ == PlotOptions::right_no_icon) {
        key_layout = new QVBoxLayout;
        key_layout->addSpacing(plot_->legend_offset());
        plot_row->addLayout(key_layout);
    }
    if (key_ != PlotOptions::no_key)
        add_key_items(key_layout, y_scale_title_text);
    if (key_layout->count() > 0)
        key_layout->addStretch();
    for (QWidget *widget : options.extra_key_widgets) {
        // A warning that appears and disappears must not move the values.
        QSizePolicy policy = widget->sizePolicy();
        policy.setRetainSizeWhenHidden(true);
        widget->setSizePolicy(policy);
        key_layout->addWidget(widget);
    }

    if (options.moving_average_config)
        add_moving_average(rows, *options.moving_average_config, y_scale_title_text);

    if (!options.external_timer) {
        own_timer_ = new QTimer(this);
        own_timer_->setTimerType(Qt::PreciseTimer);
        own_timer_->setInterval(qRound(update_interval_ * 1000));
    }
    connect(own_timer_ ? own_timer_ : options.external_timer, &QTimer::timeout, this, [this] { sample(); });
}

void PlotWidget::add_key_items(QBoxLayout *layout, const QString &plot_title) {
    for (size_t i = 0; i < configs_.size(); ++i) {
        const auto &[title, color, value_wrapper, value_formatter] = configs_[i];
        if (configs_.size() == 1) {
            auto *label = named(new FixedSizeLabel(title), title);
            label->setTextFormat(Qt::PlainText);
            key_items_.push_back(label);
        } else {
            auto *button = named(new FixedSizeToolButton, title);
            button->setText(title);
            button->setCheckable(true);
            button->setChecked(true);
            if (key_ == PlotOptions::right_no_icon) {
                set_text_color(button, color.name());
                button->setAccessibleName(title + ' ' + plot_title);
            } else {
                button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
                button->setIcon(color_bar(color));
            }
            connect(button, &QToolButton::toggled, this, [this, i](bool visible) { plot_->set_visible(i, visible); });
            key_items_.push_back(button);
        }
        layout->addWidget(key_items_.back());
    }
}

void PlotWidget::add_moving_average(QBoxLayout *layout, const MovingAverageConfig &config, const QString &plot_title) {
    moving_average_ = named(new QSpinBox, "Moving Average Length:");
    moving_average_->setAccessibleName("Moving Average Length " + plot_title);
    moving_average_->setRange(config.min_length, config.max_length);
    if (config.callback)
        connect(moving_average_, qOverload<int>(&QSpinBox::valueChanged), this, config.callback);

    auto *row = new QHBoxLayout;
    row->addStretch();
    row->addWidget(new QLabel("Moving Average Length:")); // no buddy: screen readers would say it instead of the name
    row->addWidget(moving_average_);
    row->addStretch();
    layout->addLayout(row);
}

QSize PlotWidget::minimumSizeHint() const {
    return QWidget::minimumSizeHint().expandedTo({250, 200});
}

void PlotWidget::set_stop(bool stop) {
    stop_ = stop;
    for (size_t i = 0; i < configs_.size(); ++i) {
        if (!configs_[i].value_wrapper)
            continue;
        configs_[i].value_wrapper->set_locked(stop);
        if (stop)
            plot_->interrupt(i);
    }
    if (own_timer_)
        stop ? own_timer_->stop() : own_timer_->start();
}

void PlotWidget::sample(CurveValueWrapper::Clock::time_point now) {
    if (stop_)
        return;
    // Counts timer ticks instead of wall time, so that the curves have no gap after the program was busy.
    const double clock = ticks_ * update_interval_;
    for (size_t i = 0; i < configs_.size(); ++i) {
        if (!configs_[i].value_wrapper)
            continue;
        std::optional<Newest> &newest = newest_[i];
        const auto history = configs_[i].value_wrapper->take_history();
        for (const auto &[time, value] : history) {
            const double arrival = clock - std::chrono::duration<double>(now - time).count();
            // After a busy period, a value may have arrived before the newest point, but x must not decrease.
            const double x = std::max(arrival, newest ? newest->time : 0);
            if (arrival >= 0)
                plot_->add_point(i, x, value);
            newest = {x, value};
        }
        if (!history.empty())
            show_in_key(i, history.back().value);

        // If values arrive rarely, or only when they change, the curve continues as a flat line.
        while (newest && clock - newest->time > REPEAT_LAST_AFTER) {
            newest->time += update_interval_;
            plot_->add_point(i, newest->time, newest->value);
        }
    }
    ++ticks_;
    plot_->refresh();
}

void PlotWidget::show_in_key(size_t curve, PlotValue value) {
    if (key_ != PlotOptions::top_value)
        return;
    const CurveConfig &config = configs_[curve];
    const QString text = config.value_formatter(value);
    QWidget *item = key_items_[curve];
    // Labels and buttons both have this property.
    item->setProperty("text", config.title.isEmpty() ? text : config.title + ": " + text);
    // Without a fixed size, every new value would cause a new layout of the whole window.
    item->setFixedSize(item->sizeHint());
}

void PlotWidget::set_data(size_t curve, std::span<const double> x, std::span<const double> y) {
    plot_->set_data(curve, x, y);
}

void PlotWidget::clear_clicked() {
    plot_->clear();
    std::ranges::fill(newest_, std::nullopt);
    ticks_ = 0;
}

void PlotWidget::set_x_scale(double step_size, int step_subdivision_count) {
    plot_->set_x_scale(step_size, step_subdivision_count);
}

void PlotWidget::set_fixed_y_scale(double value_min, double value_max, double step_size, int step_subdivision_count) {
    plot_->set_fixed_y_scale({value_min, value_max, step_size, step_subdivision_count});
}

void PlotWidget::add_y_scale_sibling(PlotWidget *other) {
    plot_->add_y_scale_sibling(other->plot_);
}

void PlotWidget::set_moving_average_value(int length) {
    fill(moving_average_, length);
}

int PlotWidget::get_moving_average_value() const {
    return moving_average_->value();
}

QWidget *PlotWidget::get_key_item(size_t curve) const {
    return key_items_.at(curve);
}

void PlotWidget::showEvent(QShowEvent *event) {
    QWidget::showEvent(event);
    if (key_ != PlotOptions::right_no_icon)
        return;
    int widest = 0;
    for (const QWidget *item : key_items_)
        widest = std::max(widest, item->sizeHint().width());
    for (QWidget *item : key_items_)
        item->setMinimumWidth(widest);
}
