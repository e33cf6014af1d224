#pragma once

#include "plugin_system/parts/control_rows.h"

// A row of controls in the middle of a panel.
class CenteredRow : public QWidget {
public:
    explicit CenteredRow(ControlRows &panel) : layout_(new QHBoxLayout(this)) {
        layout_->setContentsMargins(0, 5, 0, 5);
        layout_->addStretch();
        layout_->addStretch();
        panel.add_row(this);
    }

    // Returns the label, whose text may change later: screen readers use the current one.
    template <class Label = QLabel> Label *add(const QString &text, QWidget *control) {
        if (layout_->count() > 2)
            insert([&](int place) { layout_->insertSpacing(place, 12); });
        auto *label = new Label(text);
        label->setBuddy(control);
        insert([&](int place) { layout_->insertWidget(place, label); });
        add(control);
        return label;
    }
    void add(QWidget *control) {
        insert([&](int place) { layout_->insertWidget(place, control); });
    }

private:
    void insert(const std::function<void(int place)> &f) { f(layout_->count() - 1); }

    QHBoxLayout *const layout_;
};
