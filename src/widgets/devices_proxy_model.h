#pragma once

#include <QSortFilterProxyModel>

// Sorts device trees. The positions in their third column are ordered as follows: none, module ports, stack positions 1
// to 9, the board below them (0), its extensions (Ext0, Ext1). Equal positions are sorted by name.
class DevicesProxyModel : public QSortFilterProxyModel {
public:
    using QSortFilterProxyModel::QSortFilterProxyModel;

protected:
    bool lessThan(const QModelIndex &left, const QModelIndex &right) const override;
};
