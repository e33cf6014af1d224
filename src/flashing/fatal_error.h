#pragma once

#include <stdexcept>

#include <QByteArray>

// Failure of an extension's chip, or an invalid file for it. The text is for the user.
class FatalError : public std::runtime_error {
public:
    explicit FatalError(const QByteArray &text) : std::runtime_error(text.toStdString()) {}
};
