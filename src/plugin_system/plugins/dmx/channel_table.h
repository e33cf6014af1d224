#pragma once

#include <functional>
#include <vector>

#include <QTableWidget>

#include "plugin_system/plugins/dmx/frame.h"
#include "widgets/slider_spin_syncer.h"

namespace dmx {

// The channels of a frame, each with a spin box and a slider. Creating a thousand widgets takes long, so each row gets
// them when it is first visible.
class ChannelTable : public QTableWidget {
public:
    explicit ChannelTable(std::function<void(int channel, int value)> on_change);

    const Frame &frame() const { return frame_; }
    void show_values(const std::vector<uint8_t> &values); // starting at the first channel
    void set_editable(bool editable);
    void scroll_to(int channel); // moves it to the top

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    struct Row {
        QSpinBox *spin = nullptr;
        QSlider *slider = nullptr;
        SliderSpinSyncer *syncer = nullptr;
    };

    void make_seen_rows();
    void make_row(int channel);
    void make_editable(const Row &row) const;
    void set_value(int channel, int value);

    const std::function<void(int, int)> on_change_;
    Frame frame_{};
    std::array<Row, CHANNELS> rows_;
    bool editable_ = true;
};

} // namespace dmx
