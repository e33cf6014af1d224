#include "plugin_system/plugins/can/frame_history.h"

#include <algorithm>

namespace can {

constexpr int SHOW_AFTER_MS = 50;
// The view iterates over all rows whenever some are added. Therefore, the longer the history, the fewer updates.
constexpr int ROWS_PER_MS = 10'000;

FrameHistory::FrameHistory(std::vector<Column> columns) : columns_(std::move(columns)) {
    showing_.setSingleShot(true);
    connect(&showing_, &QTimer::timeout, this, &FrameHistory::show_new);
}

void FrameHistory::add(const Frame &frame) {
    frames_.push_back(frame);
    if (!showing_.isActive())
        showing_.start(std::max(SHOW_AFTER_MS, shown_ / ROWS_PER_MS));
}

void FrameHistory::show_new() {
    beginInsertRows({}, shown_, int(frames_.size()) - 1);
    shown_ = int(frames_.size());
    endInsertRows();

    if (shown_ <= MAXIMUM_FRAMES)
        return;
    const int surplus = shown_ - MAXIMUM_FRAMES + MAXIMUM_FRAMES / 10; // 10% more, so that this is rare
    beginRemoveRows({}, 0, surplus - 1);
    frames_.erase(frames_.begin(), frames_.begin() + surplus);
    shown_ -= surplus;
    endRemoveRows();
}

void FrameHistory::clear() {
    showing_.stop();
    beginResetModel();
    frames_.clear();
    shown_ = 0;
    endResetModel();
}

std::function<QByteArray()> FrameHistory::text_maker() const {
    return [columns = columns_, frames = frames_] {
        QStringList titles;
        for (const Column &column : columns)
            titles += column.title;
        QByteArray text = titles.join(';').toLatin1() + '\n';
        for (const Frame &frame : frames) {
            for (const Column &column : columns)
                text += column.text(frame).toLatin1() + ';';
            text.back() = '\n';
        }
        return text;
    };
}

QVariant FrameHistory::data(const QModelIndex &index, int role) const {
    if (role != Qt::DisplayRole)
        return {};
    return columns_.at(size_t(index.column())).text(frames_.at(size_t(index.row())));
}

QVariant FrameHistory::headerData(int section, Qt::Orientation orientation, int role) const {
    if (role != Qt::DisplayRole || orientation != Qt::Horizontal)
        return QAbstractTableModel::headerData(section, orientation, role);
    return columns_.at(size_t(section)).title;
}

} // namespace can
