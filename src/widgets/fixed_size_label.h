#pragma once

#include <QLabel>
#include <QToolButton>

// A widget whose size hint never shrinks, so that the layout doesn't move when the text changes.
template <class Base> class Growing : public Base {
public:
    using Base::Base;

    QSize sizeHint() const override {
        maximum_size_hint_ = maximum_size_hint_.expandedTo(Base::sizeHint());
        return maximum_size_hint_;
    }

    // Reserves enough space for each of these texts in advance.
    void reserve(const QStringList &texts) {
        const QString shown = this->text();
        for (const QString &text : texts + QStringList(shown)) {
            this->setText(text);
            sizeHint();
        }
    }

    // Lets the widget shrink to its natural size once.
    void reset_maximum_size_hint() {
        maximum_size_hint_ = {};
        this->updateGeometry();
    }

private:
    mutable QSize maximum_size_hint_;
};

using FixedSizeLabel = Growing<QLabel>;
using FixedSizeToolButton = Growing<QToolButton>;
