#pragma once

#include <deque>

#include <QAbstractTableModel>

#include "data_logger/sample.h"

// The latest samples, oldest first. Row numbers count all samples, including those already removed.
class SampleTable : public QAbstractTableModel {
    Q_OBJECT

public:
    static constexpr int MAXIMUM_ROWS = 1000;

    void add(std::vector<CSVData> samples);
    void clear();

    int rowCount(const QModelIndex &parent = {}) const override { return parent.isValid() ? 0 : int(samples_.size()); }
    int columnCount(const QModelIndex & = {}) const override { return 6; }
    QVariant data(const QModelIndex &index, int role) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;

private:
    std::deque<CSVData> samples_;
    qint64 removed_ = 0; // since the last clear
};
