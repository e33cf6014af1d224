#include "plugin_system/plugins/real_time_clock/date_time_group.h"

#include <QHBoxLayout>

#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"
#include "widgets/spin_boxes.h"

namespace real_time_clock {

static const QStringList TITLES = {"Year:", "Month:", "Day:", "Hour:", "Minute:", "Second:", "100th:", "Weekday:"};

DateTimeGroup::DateTimeGroup(const std::function<void(const GetTime &)> &set_clock, QPushButton *calibration)
    : QGroupBox("Date / Time") {
    auto *grid = new QGridLayout;
    QList<QWidget *> titles;
    for (const QString &title : TITLES)
        titles += new QLabel(title);
    add_fields(grid, 0, titles, {});
    add_times(grid, 1, "Quorblet:", clock_);
    add_manual(grid, 2);
    add_times(grid, 3, "Local:", local_);

    auto *buttons = new QHBoxLayout;
    const auto add_button = [&](const QString &text, const std::function<void()> &on_click) {
        auto *button = named(new QPushButton(text));
        connect(button, &QPushButton::clicked, this, on_click);
        buttons->addWidget(button);
        return button;
    };
    add_button("Save Local", [set_clock] { set_clock(get_local_time); }); // the time shown may be old
    QPushButton *save_manual =
        add_button("Save Manual", [this, set_clock] { set_clock([time = get_manual()] { return time; }); });
    add_button("Load Manual", [this] {
        for (size_t i = 0; i < manual_.size(); ++i)
            set_value(manual_[i], clock_.time[i]);
    });
    buttons->addWidget(calibration);
    // No weekday is selected after loading a time whose weekday is invalid.
    on_change(manual_.back(), Report::each_step, this,
              [this, save_manual] { save_manual->setEnabled(get_value(manual_.back()).has_value()); });

    auto *rows = new QVBoxLayout(this);
    rows->addLayout(grid);
    rows->addLayout(buttons);
}

void DateTimeGroup::show_times(const DateTime &clock, const DateTime &local) {
    clock_.show(clock);
    local_.show(local);
}

void DateTimeGroup::Row::show(const DateTime &new_time) {
    time = new_time;
    labels.front()->setText(QString::number(time.front()));
    for (size_t i = 1; i < time.size() - 1; ++i)
        labels[i]->setText(two_digits(time[i]));
    labels.back()->setText(weekday_name(time.back()));
}

void DateTimeGroup::add_row(QGridLayout *grid, int row, const QString &title, const QList<QWidget *> &fields) {
    grid->addWidget(new QLabel(title), row, 0);
    for (int i = 0; i < fields.size(); ++i)
        named(fields[i], title + " " + TITLES[i]);
    add_fields(grid, row, fields, {"-", "-", "T", ":", ":", ".", " "});
}

void DateTimeGroup::add_times(QGridLayout *grid, int row, const QString &title, Row &times) {
    QList<QWidget *> fields;
    for (QLabel *&label : times.labels)
        fields += label = new FixedSizeLabel;
    static_cast<FixedSizeLabel *>(times.labels.back())->reserve(WEEKDAYS);
    times.show(times.time);
    add_row(grid, row, title, fields);
}

void DateTimeGroup::add_manual(QGridLayout *grid, int row) {
    constexpr std::pair<int, int> RANGES[] = {{2000, 2099}, {1, 12}, {1, 31}, {0, 23}, {0, 59}, {0, 59}, {0, 99}};
    QList<QWidget *> fields;
    for (size_t i = 0; i < std::size(RANGES); ++i) {
        auto *spin = new LeadingZeroSpinBox;
        spin->use_leading_zeros(i == 0 ? 4 : 2);
        spin->setRange(RANGES[i].first, RANGES[i].second);
        spin->setButtonSymbols(QSpinBox::NoButtons);
        spin->setAlignment(Qt::AlignCenter);
        manual_[i] = spin;
        fields += spin;
    }
    QComboBox *weekday = choice(WEEKDAYS, MONDAY);
    weekday->setToolTip("Weekday");
    set_value(weekday, SATURDAY);
    manual_.back() = weekday;
    add_row(grid, row, "Manual:", fields << weekday);
}

DateTime DateTimeGroup::get_manual() const {
    DateTime time;
    for (size_t i = 0; i < time.size(); ++i)
        time[i] = int(get_value(manual_[i]).value());
    return time;
}

} // namespace real_time_clock
