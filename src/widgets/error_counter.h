#pragma once

#include "widgets/fixed_size_label.h"

// Shows a number of errors, which is either reported by a device or counted by the viewer.
class ErrorCounter : public FixedSizeLabel {
public:
    ErrorCounter() {
        reserve({"00000"});
        set_count(0);
    }

    void set_count(quint32 count) {
        count_ = count;
        setText(QString::number(count));
    }
    void increase() { set_count(count_ + 1); }

private:
    quint32 count_ = 0;
};
