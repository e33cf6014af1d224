#include "plugin_system/parts/gpio_triggers.h"

#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"

GpioTriggers::GpioTriggers() {
    auto *grid = new QGridLayout(this);
    const QStringList titles{"State", "Action Rising Edge:", "Action Falling Edge:", "Debounce:", "Stop Deceleration:"};
    for (int row = 0; row < titles.size(); ++row)
        grid->addWidget(new QLabel(titles[row]), 1 + row, 0);
    const QStringList actions{"No Action", "Normal Stop", "Full Brake"};
    for (int i = 0; i < 2; ++i) {
        channels_[i] = {.state = new FixedSizeLabel("TBD"),
                        .rising = choice(actions),
                        .falling = choice(actions),
                        .debounce = number(0, 65535, 100, "ms"),
                        .stop_deceleration = number(0, 65535, 65535)};
        const Channel &channel = channels_[i];
        const QString title = QString("GPIO %1").arg(i);
        grid->addWidget(new QLabel("<b>" + title + "</b>"), 0, 1 + i);
        QWidget *const widgets[] = {channel.state, channel.rising, channel.falling, channel.debounce,
                                    channel.stop_deceleration};
        for (int row = 0; row < titles.size(); ++row) {
            grid->addWidget(named(widgets[row], title + ' ' + titles[row]), 1 + row, 1 + i);
        }
    }
    grid->setRowStretch(grid->rowCount(), 1);
}
