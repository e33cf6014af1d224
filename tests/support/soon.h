#pragma once

#include <functional>

#include <QtTest>

// Runs the event loop until the condition is true. The time-out is for busy machines; only failing tests reach it.
inline bool soon(const std::function<bool()> &condition) {
    return QTest::qWaitFor(condition, 60'000);
}
