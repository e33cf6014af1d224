#pragma once

#include <functional>

#include "core/failure.h"

class QWidget;

namespace oxa {

// For jobs: a message box with the reason behind the text "Could not start program [Blink]".
std::function<void(const Failure &)> tell_failure(const QString &title, const QString &text);

// Asks before something that can't be undone. It doesn't wait for the user: on_ok runs later, unless parent is gone.
void ask(QWidget *parent, const QString &title, const QString &text, std::function<void()> on_ok);

} // namespace oxa
