#pragma once

#include <functional>

#include <QStandardItemModel>
#include <QTreeView>

#include "widgets/devices_proxy_model.h"

// A tree of devices and programs with their versions, each below the device that it is attached to. It is always
// rebuilt as a whole, but keeps the selected row, the scroll position and the sort order.
class VersionTree : public QTreeView {
public:
    static constexpr int UID_ROLE = Qt::UserRole; // of the first cell; identifies the row
    static constexpr int FIRST_FREE_ROLE = Qt::UserRole + 1;

    struct Column {
        QString title;
        int minimum_width;
        int characters; // minimum width in characters, for large fonts
    };
    explicit VersionTree(const std::vector<Column> &columns);

protected:
    void rebuild(const std::function<void(QStandardItem *root)> &fill);
    // Rows with an update are highlighted.
    void append_row(QStandardItem *parent, QStandardItem *name, const QStringList &texts, bool has_update);
    void collapse_row(const QStandardItem *name) { collapse(proxy_.mapFromSource(name->index())); }
    void set_column_count(int count) { model_.setColumnCount(count); }
    void set_column_title(int column, const QString &title) { model_.setHeaderData(column, Qt::Horizontal, title); }

private:
    QStandardItemModel model_;
    DevicesProxyModel proxy_;
};
