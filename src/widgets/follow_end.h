#pragma once

#include <memory>

#include <QAbstractItemView>
#include <QScrollBar>

// For a table whose rows come at the end and go at the beginning: shows the newest as long as the user looks at the
// end, and otherwise stays with those that the user looks at.
inline void follow_end(QAbstractItemView *view) {
    QScrollBar *bar = view->verticalScrollBar();
    const auto follows = std::make_shared<bool>(true);
    QObject::connect(bar, &QScrollBar::valueChanged, view, [=](int value) { *follows = value == bar->maximum(); });
    // A view that was hidden or gets another size learns only then where its end is.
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
