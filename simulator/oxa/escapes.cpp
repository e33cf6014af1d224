#include "simulator/oxa/escapes.h"

#include <QString>
#include <QVector>
#include <map>

namespace simulated_oxa {

namespace {

const std::map<char, char> SHORT = {{'\\', '\\'}, {'n', '\n'}, {'r', '\r'}, {'t', '\t'}};
const std::map<char, int> DIGITS = {{'x', 2}, {'u', 4}, {'U', 8}};

} // namespace

std::string escape(const std::string &text) {
    const QVector<uint> characters = QString::fromStdString(text).toUcs4();
    QString result;
    for (const uint &character : characters) {
        const auto letter = std::find_if(SHORT.begin(), SHORT.end(),
                                         [&](const auto &entry) { return uint(entry.second) == character; });
        // Spaces at the beginning and end would be lost when the file is read.
        const bool is_trimmed =
            character == ' ' && (&character == &characters.first() || &character == &characters.last());
        auto add = [&](char kind) {
            result += QString("\\%1%2").arg(QChar(kind)).arg(character, DIGITS.at(kind), 16, QChar('0'));
        };
        if (letter != SHORT.end())
            result += QString("\\") + QChar(letter->first);
        else if (character >= ' ' && character < 127 && !is_trimmed)
            result += QChar(character);
        else
            add(character < 128 ? 'x' : character < 65536 ? 'u' : 'U');
    }
    return result.toStdString();
}

std::string unescape(const std::string &escaped) {
    const QString text = QString::fromStdString(escaped);
    QString result;
    for (int i = 0; i < text.size(); ++i) {
        const char kind = text[i] == '\\' && i + 1 < text.size() ? text[++i].toLatin1() : 0;
        if (auto letter = SHORT.find(kind); letter != SHORT.end()) {
            result += QChar(letter->second);
        } else if (auto digits = DIGITS.find(kind); digits != DIGITS.end()) {
            const uint character = text.midRef(i + 1, digits->second).toUInt(nullptr, 16);
            result += QString::fromUcs4(&character, 1);
            i += digits->second;
        } else {
            result += text[i];
        }
    }
    return result.toStdString();
}

} // namespace simulated_oxa
