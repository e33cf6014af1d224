#include "plugin_system/parts/channel_grid.h"

#include <QFrame>
#include <QLabel>

#include "widgets/controls.h"
#include "widgets/utilities.h"

ChannelGrid::ChannelGrid() : grid_(new QGridLayout(this)) {
    grid_->setContentsMargins(0, 0, 0, 0);
}

Place ChannelGrid::add_channel() {
    const int channel = channels_++, column = channel + 1;
    auto *title = new QLabel(QString("<b>Channel %1</b>").arg(channel));
    grid_->addWidget(title, 0, column, Qt::AlignCenter);
    grid_->setColumnStretch(column, 1);
    return [this, channel, column](const QString &label, QWidget *control, const QString & /*unit*/) {
        int row = labels_.indexOf(label) + 1;
        if (row == 0) {
            labels_ += label;
            row = labels_.size();
            grid_->addWidget(new QLabel(label), row, 0);
        }
        if (auto *combo = qobject_cast<QComboBox *>(control)) // long items wouldn't fit into a small window
            combo->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        grid_->addWidget(control, row, column);
        named(control, QString("%1 %2").arg(label).arg(channel));
        if (!qobject_cast<QLabel *>(control)) // a label's accessible name would hide its text from screen readers
            control->setAccessibleName(QString("%1 Channel %2").arg(label).arg(channel));
    };
}

void ChannelGrid::add_line() {
    labels_ += QString();
    grid_->addWidget(make_line(), labels_.size(), 0, 1, channels_ + 1);
}
