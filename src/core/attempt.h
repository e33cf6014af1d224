#pragma once

#include <stdexcept>

#include <QString>

// Runs one step of a longer operation. If it throws, what_failed is prepended to the message:
//
//     attempt("Could not open source file " + path + ": ", [&] { file.open(path); });
template <class F> auto attempt(const QString &what_failed, F step) {
    try {
        return step();
    } catch (const std::exception &reason) {
        throw std::runtime_error((what_failed + reason.what()).toStdString());
    }
}
