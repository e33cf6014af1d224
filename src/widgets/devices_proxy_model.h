#pragma once

#include <QSortFilterProxyModel>

// Sorts device trees. Their third column holds positions, in this order: none, module ports, places in the stack
// from 1 to 9, the board at the bottom (0), its extensions (Ext0, Ext1). Equal positions are sorted by name.
class DevicesProxyModel : public QSortFilterProxyModel {
public:
    using QSortFilterProxyModel::QSortFilterProxyModel;

protected:
    bool lessThan(const QModelIndex &left, const QModelIndex &right) const override;
};
