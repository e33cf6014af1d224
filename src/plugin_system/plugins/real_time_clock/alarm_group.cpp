#include "plugin_system/plugins/real_time_clock/alarm_group.h"

#include <algorithm>
#include <climits>

#include <QHBoxLayout>
#include <QLabel>

#include "widgets/controls.h"
#include "widgets/typing.h"

namespace real_time_clock {

constexpr int ANY = -1;
constexpr Alarm NO_ALARM = {ANY, ANY, ANY, ANY, ANY, ANY, ANY};
constexpr size_t MONTH = 0, DAY = 1, INTERVAL = 6;

AlarmGroup::AlarmGroup()
    : QGroupBox("Alarm"),
      set_(named(new QPushButton("Set Alarm"))),
      disable_(named(new QPushButton("Disable Alarm"))),
      triggered_(named(new QListWidget, "Triggered Alarms")),
      shown_(NO_ALARM) {
    QComboBox *weekday = choice(WEEKDAYS, MONDAY);
    weekday->insertItem(0, "Disabled", ANY);
    weekday->setCurrentIndex(0);
    fields_ = {number(ANY, 12, ANY),     number(ANY, 31, ANY), number(ANY, 23, ANY),
               number(ANY, 59, ANY),     number(ANY, 59, ANY), weekday,
               number(ANY, INT_MAX, ANY)};

    const QStringList titles = {"Month:", "Day:", "Hour:", "Minute:", "Second:", "Weekday:", "Interval:"};
    QList<QWidget *> labels, controls;
    for (size_t i = 0; i < fields_.size(); ++i) {
        QWidget *control = widget_of(fields_[i]);
        auto *label = new QLabel(titles[int(i)]);
        label->setBuddy(control);
        labels += label;
        controls += named(control, "Alarm " + titles[int(i)]);
        if (auto *spin = qobject_cast<QSpinBox *>(control); spin && i != INTERVAL) {
            spin->setButtonSymbols(QSpinBox::NoButtons);
            spin->setAlignment(Qt::AlignCenter);
        }
    }
    auto *grid = new QGridLayout;
    add_fields(grid, 0, labels, {});
    add_fields(grid, 1, controls, {"-", "T", ":", ":", " ", " "});

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(set_);
    buttons->addWidget(disable_);

    auto *title = new QLabel("Triggered Alarms:");
    title->setBuddy(triggered_);
    triggered_->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    auto *clear = named(new QPushButton("Clear"));
    connect(clear, &QPushButton::clicked, triggered_, &QListWidget::clear);

    auto *rows = new QVBoxLayout(this);
    rows->addLayout(grid);
    rows->addLayout(buttons);
    rows->addWidget(title);
    rows->addWidget(triggered_, 1);
    rows->addWidget(clear, 0, Qt::AlignRight);
}

void AlarmGroup::connect_clock(PluginBase &tab, const Access<Alarm> &access) {
    alarm_ = new SettingsGroup<Alarm>(tab, access, {});
    alarm_->follow([this](const Alarm &alarm) {
        forbid(set_, alarm_, false);
        forbid(disable_, alarm_, false);
        // Keep what the user is entering: with a short interval, the clock's alarm changes all the time.
        if (get_entered() != shown_ || std::ranges::any_of(findChildren<QAbstractSpinBox *>(), is_typed))
            return;
        show_alarm(alarm);
        shown_ = get_entered();
    });
    forbid(set_, alarm_, true);
    forbid(disable_, alarm_, true);

    for (QAbstractSpinBox *spin : findChildren<QAbstractSpinBox *>())
        follow_typing(spin);
    for (const ValueControl &field : fields_)
        on_change(field, Report::each_step, this, [this] { forbid(set_, this, !get_entered()); });
    const auto write = [this] {
        shown_ = get_entered();
        alarm_->edit([this](Alarm &alarm) { alarm = *shown_; });
    };
    connect(set_, &QPushButton::clicked, this, write);
    connect(disable_, &QPushButton::clicked, this, [this, write] {
        show_alarm(NO_ALARM);
        write();
    });
}

void AlarmGroup::add_triggered(const DateTime &time) {
    QString text = QString::number(time[0]);
    for (const auto &[separator, field] : {std::pair("-", 1), {"-", 2}, {" T ", 3}, {":", 4}, {":", 5}, {".", 6}})
        text += separator + two_digits(time[size_t(field)]);
    triggered_->addItem(text + " " + weekday_name(time.back()));
    triggered_->scrollToBottom();
    alarm_->read_regularly(); // an alarm with an interval has moved on
}

std::optional<Alarm> AlarmGroup::get_entered() const {
    Alarm alarm;
    for (size_t i = 0; i < alarm.size(); ++i) {
        const auto value = get_value(fields_[i]);
        if (!value || (value == 0 && (i == MONTH || i == DAY || i == INTERVAL)))
            return {};
        alarm[i] = int(*value);
    }
    return alarm;
}

void AlarmGroup::show_alarm(const Alarm &alarm) {
    for (size_t i = 0; i < alarm.size(); ++i)
        set_value(fields_[i], alarm[i]);
}

} // namespace real_time_clock
