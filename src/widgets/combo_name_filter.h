#pragma once

#include <QObject>

// Makes screen readers say the accessible name of a combo box that has no label. On Linux, Qt replaces that name by the
// selected item. Install the filter on the application to cover all windows.
class ComboNameFilter : public QObject {
public:
    explicit ComboNameFilter(QObject *watched);

    bool eventFilter(QObject *watched, QEvent *event) override;
};
