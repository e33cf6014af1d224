#pragma once

#include <algorithm>

#include <QString>

inline bool is_ascii(const QString &text) {
    return std::ranges::all_of(text, [](QChar character) { return character.unicode() < 128; });
}

// Control characters include line breaks, which would start new lines in configuration files.
inline bool has_control_characters(const QString &text) {
    return std::ranges::any_of(text, [](QChar character) { return character.category() == QChar::Other_Control; });
}
