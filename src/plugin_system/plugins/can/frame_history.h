#pragma once

#include <deque>
#include <functional>

#include <QAbstractTableModel>
#include <QTimer>

#include "plugin_system/plugins/can/frame.h"

namespace can {

// The frames that came, oldest first. A busy bus brings thousands each second, so they are shown in batches.
class FrameHistory : public QAbstractTableModel {
public:
    static constexpr int MAXIMUM_FRAMES = 2'000'000; // some 50 MB, with what the view keeps of each row

    explicit FrameHistory(std::vector<Column> columns);

    void add(const Frame &frame);
    void clear();

    // Makes the text of a file with all frames, on any thread.
    std::function<QByteArray()> text_maker() const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : shown_; }
    int columnCount(const QModelIndex & = {}) const override { return int(columns_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    void show_new();

    const std::vector<Column> columns_;
    std::deque<Frame> frames_;
    int shown_ = 0; // of the frames
    QTimer showing_;
};

} // namespace can
