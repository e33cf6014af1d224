#pragma once

#include <memory>

#include <QAbstractItemView>
#include <QScrollBar>

// For a table whose rows come at the end and go at the beginning: shows the newest as long as the user looks at the
// end, and otherwise stays with those that the user looks at.
inline void follow_end(QAbstractItemView *view) {
    QScrollBar *bar = view->verticalScrollBar();
    const auto follows = std::make_shared<bool>(true);
    QObject::connect(view->model(), &QAbstractItemModel::rowsAboutToBeInserted, view,
                     [=] { *follows = bar->value() == bar->maximum(); });
    QObject::connect(view->model(), &QAbstractItemModel::rowsInserted, view, [=] {
        if (*follows)
            view->scrollToBottom();
    });
    QObject::connect(
        view->model(), &QAbstractItemModel::rowsAboutToBeRemoved, view,
        [=](const QModelIndex &, int first, int last) { bar->setValue(bar->value() - (last - first + 1)); });
}
