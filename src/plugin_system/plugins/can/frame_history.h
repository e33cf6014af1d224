#pragma once

#include <deque>
#include <functional>

#include <QAbstractTableModel>
#include <QTimer>

#include "plugin_system/plugins/can/frame.h"

namespace can {

// Received frames, oldest first. A busy bus delivers thousands per second, so the view gets them in batches.
class FrameHistory : public QAbstractTableModel {
public:
    static constexpr int MAXIMUM_FRAMES = 2'000'000; // about 50 MB, including the view's data per row

    explicit FrameHistory(std::vector<Column> columns);

    void add(const Frame &frame);
    void clear();

    // Returns a function that formats the present frames as the text of a file. It may run on any thread.
    std::function<QByteArray()> text_maker() const;

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : shown_; }
    int columnCount(const QModelIndex & = {}) const override { return int(columns_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    void show_new();

    const std::vector<Column> columns_;
    std::deque<Frame> frames_;
    int shown_ = 0; // number of frames known to the view
    QTimer showing_;
};

} // namespace can
