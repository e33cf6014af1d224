#include "plugin_system/plugins/dmx/channel_table.h"

#include <QHeaderView>
#include <QScrollBar>
#include <QSlider>
#include <QSpinBox>

#include "widgets/controls.h"

namespace dmx {

ChannelTable::ChannelTable(std::function<void(int, int)> on_change)
    : QTableWidget(CHANNELS, 2), on_change_(std::move(on_change)) {
    named(this, "Channels");
    setHorizontalHeaderLabels({"Value", "Slider"});
    setSelectionMode(NoSelection);
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false);
    horizontalHeader()->setSectionResizeMode(1, QHeaderView::Stretch);
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &ChannelTable::make_seen_rows);
}

void ChannelTable::show_values(const std::vector<uint8_t> &values) {
    const int count = std::min(int(values.size()), CHANNELS);
    for (int channel = 0; channel < count; ++channel) {
        const int value = values[size_t(channel)];
        if (value == frame_[size_t(channel)])
            continue;
        set_value(channel, value);
        if (SliderSpinSyncer *syncer = rows_[size_t(channel)].syncer)
            syncer->set_value(value);
    }
}

void ChannelTable::set_value(int channel, int value) {
    frame_[size_t(channel)] = uint8_t(value);
    on_change_(channel, value);
}

void ChannelTable::set_editable(bool editable) {
    if (std::exchange(editable_, editable) == editable)
        return;
    for (const Row &row : rows_)
        make_editable(row);
}

void ChannelTable::make_editable(const Row &row) const {
    if (!row.syncer)
        return;
    row.spin->setReadOnly(!editable_);
    row.slider->setEnabled(editable_);
}

void ChannelTable::scroll_to(int channel) {
    verticalScrollBar()->setValue(channel);
}

void ChannelTable::resizeEvent(QResizeEvent *event) {
    QTableWidget::resizeEvent(event);
    make_seen_rows();
}

void ChannelTable::make_seen_rows() {
    const int first = verticalScrollBar()->value(), count = viewport()->height() / rowHeight(0) + 2;
    for (int channel = first; channel < std::min(first + count, CHANNELS); ++channel) {
        if (!rows_[size_t(channel)].syncer)
            make_row(channel);
    }
}

void ChannelTable::make_row(int channel) {
    const QString name = QString("Channel %1").arg(channel + 1);
    auto *spin = named(new QSpinBox, name);
    auto *slider = named(new QSlider(Qt::Horizontal), name);
    spin->setRange(0, 255);
    slider->setRange(0, 255);
    setCellWidget(channel, 0, spin);
    setCellWidget(channel, 1, slider);

    Row &row = rows_[size_t(channel)];
    row = {spin, slider,
           new SliderSpinSyncer(
               slider, spin, [this, channel](int value) { set_value(channel, value); },
               SliderSpinSyncer::Follow::value_changed)};
    row.syncer->set_value(frame_[size_t(channel)]);
    make_editable(row);
}

} // namespace dmx
