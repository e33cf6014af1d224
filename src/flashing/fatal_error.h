#pragma once

#include <stdexcept>

#include <QByteArray>

// The extension's chip, or a file for it, isn't as it should be. The text is for the user.
class FatalError : public std::runtime_error {
public:
    explicit FatalError(const QByteArray &text) : std::runtime_error(text.toStdString()) {}
};
