#pragma once

#include <memory>

#include <QAbstractItemView>
#include <QScrollBar>

// For views whose rows are added at the end and removed at the beginning. While the user has scrolled to the end, the
// view follows the newest row. Otherwise, the visible rows stay in place.
inline void follow_end(QAbstractItemView *view) {
    QScrollBar *bar = view->verticalScrollBar();
    const auto follows = std::make_shared<bool>(true);
    QObject::connect(bar, &QScrollBar::valueChanged, view, [=](int value) { *follows = value == bar->maximum(); });
    // The scroll range of a view that was hidden or resized is only updated now.
    QObject::connect(bar, &QScrollBar::rangeChanged, view, [=](int, int maximum) {
        if (*follows)
            bar->setValue(maximum);
    });
    QObject::connect(view->model(), &QAbstractItemModel::rowsInserted, view, [=] {
        if (*follows)
            view->scrollToBottom();
    });
    QObject::connect(view->model(), &QAbstractItemModel::rowsAboutToBeRemoved, view,
                     [=](const QModelIndex &, int first, int last) {
                         if (!*follows)
                             bar->setValue(bar->value() - (last - first + 1));
                     });
}
