#include "widgets/devices_proxy_model.h"

#include <utility>

namespace {

std::pair<int, QString> position_key(const QString &position) {
    if (position.isEmpty())
        return {0, {}};
    if (position.startsWith("Ext"))
        return {4, position};
    if (position == "0")
        return {3, {}};
    return {position[0].isDigit() ? 2 : 1, position};
}

} // namespace

bool DevicesProxyModel::lessThan(const QModelIndex &left, const QModelIndex &right) const {
    if (left.column() != 2)
        return QSortFilterProxyModel::lessThan(left, right);
    const auto left_key = position_key(left.data().toString()), right_key = position_key(right.data().toString());
    if (left_key != right_key)
        return left_key < right_key;
    return left.siblingAtColumn(0).data().toString() < right.siblingAtColumn(0).data().toString();
}
