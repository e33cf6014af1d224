#pragma once

#include <QString>

// What a flasher shows while it works, from a thread of its own.
class FlashProgress {
public:
    virtual ~FlashProgress() = default;
    virtual void reset(const QString &title, int length) = 0; // begins a step; with length 0 its end isn't known
    virtual void update(int value) = 0;
};
