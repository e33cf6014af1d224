#pragma once

#include <stdexcept>

#include <QString>

// Does one step of a longer work. If it fails, the text says at what:
//
//     attempt("Could not open source file " + path + ": ", [&] { file.open(path); });
template <class F> auto attempt(const QString &what_failed, F step) {
    try {
        return step();
    } catch (const std::exception &reason) {
        throw std::runtime_error((what_failed + reason.what()).toStdString());
    }
}
