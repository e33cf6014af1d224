#pragma once

#include <functional>

#include <QStandardItemModel>
#include <QTreeView>

#include "widgets/devices_proxy_model.h"

// A tree of things that have versions, below those that they are attached to. It is always rebuilt as a whole; the
// selected row, the place where it is scrolled to and the order stay.
class VersionTree : public QTreeView {
public:
    static constexpr int UID_ROLE = Qt::UserRole; // of the first cell: names the row
    static constexpr int FIRST_FREE_ROLE = Qt::UserRole + 1;

    struct Column {
        QString title;
        int minimum_width;
        int characters; // which a large font has room for, too
    };
    explicit VersionTree(const std::vector<Column> &columns);

protected:
    void rebuild(const std::function<void(QStandardItem *root)> &fill);
    // Rows with an update stand out.
    void append_row(QStandardItem *parent, QStandardItem *name, const QStringList &texts, bool has_update);
    void collapse_row(const QStandardItem *name) { collapse(proxy_.mapFromSource(name->index())); }
    void set_column_count(int count) { model_.setColumnCount(count); }
    void set_column_title(int column, const QString &title) { model_.setHeaderData(column, Qt::Horizontal, title); }

private:
    QStandardItemModel model_;
    DevicesProxyModel proxy_;
};
