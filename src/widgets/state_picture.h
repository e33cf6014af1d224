#pragma once

#include <QLabel>

#include "widgets/utilities.h"

// Shows one of two pictures for a state that is on or off.
class StatePicture : public QLabel {
public:
    struct Files {
        QString on, off;
    };

    explicit StatePicture(const Files &files) : on_(load_masked_pixmap(files.on)), off_(load_masked_pixmap(files.off)) {
        show_state(false);
    }

    void show_state(bool on) { setPixmap(on ? on_ : off_); }
    void show_nothing() { // but keep the place
        QPixmap nothing(off_.size());
        nothing.fill(Qt::transparent);
        setPixmap(nothing);
    }

private:
    const QPixmap on_, off_;
};
