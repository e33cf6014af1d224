#pragma once

#include <QString>

// Display for the progress of a flasher, which calls it on its own thread.
class FlashProgress {
public:
    virtual ~FlashProgress() = default;
    virtual void reset(const QString &title, int length) = 0; // starts a step; length 0 means unknown
    virtual void update(int value) = 0;
};
