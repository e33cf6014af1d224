#pragma once

#include <functional>

#include <QtTest>

// Lets the event loop run until the condition is true. What a test waits for may take long on a busy machine; only one
// that fails takes the whole time.
inline bool soon(const std::function<bool()> &condition) {
    return QTest::qWaitFor(condition, 60'000);
}
