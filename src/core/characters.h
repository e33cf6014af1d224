#pragma once

#include <algorithm>

#include <QString>

inline bool is_ascii(const QString &text) {
    return std::ranges::all_of(text, [](QChar character) { return character.unicode() < 128; });
}

// Line breaks among them, which would make lines of their own in configuration files.
inline bool has_control_characters(const QString &text) {
    return std::ranges::any_of(text, [](QChar character) { return character.category() == QChar::Other_Control; });
}
