#include "widgets/version_tree.h"

#include <algorithm>

#include <QHeaderView>
#include <QScrollBar>

#include "widgets/utilities.h"

VersionTree::VersionTree(const std::vector<Column> &columns) {
    proxy_.setSourceModel(&model_);
    setModel(&proxy_);
    for (int i = 0; i < int(columns.size()); ++i) {
        model_.setHorizontalHeaderItem(i, new QStandardItem(columns[i].title));
        setColumnWidth(i, std::max(columns[i].minimum_width, columns[i].characters * fontMetrics().averageCharWidth()));
    }
    setSortingEnabled(true);
    sortByColumn(2, Qt::AscendingOrder);
    setExpandsOnDoubleClick(false);
    setAnimated(false);
    setEditTriggers(NoEditTriggers);
    open_by_double_click(this);
}

void VersionTree::rebuild(const std::function<void(QStandardItem *root)> &fill) {
    const QVariant selected = currentIndex().siblingAtColumn(0).data(UID_ROLE);
    const int scrolled = verticalScrollBar()->value();
    model_.removeRows(0, model_.rowCount());
    fill(model_.invisibleRootItem());
    // The sort order is lost when the number of columns changes.
    sortByColumn(header()->sortIndicatorSection(), header()->sortIndicatorOrder());
    expandAll();
    setColumnWidth(0, std::max(columnWidth(0), sizeHintForColumn(0))); // long names often differ only at the end
    if (selected.isValid()) {
        const auto rows =
            proxy_.match(proxy_.index(0, 0), UID_ROLE, selected, 1, Qt::MatchExactly | Qt::MatchRecursive);
        if (!rows.isEmpty())
            setCurrentIndex(rows.first());
    }
    verticalScrollBar()->setValue(scrolled);
}

void VersionTree::append_row(QStandardItem *parent, QStandardItem *name, const QStringList &texts, bool has_update) {
    QList<QStandardItem *> row{name};
    for (const QString &text : texts)
        row.append(new QStandardItem(text));
    for (QStandardItem *cell : row) {
        if (has_update) {
            cell->setBackground(QColor(255, 160, 55));
            cell->setForeground(Qt::black); // readable in dark themes too
        }
    }
    parent->appendRow(row);
}
