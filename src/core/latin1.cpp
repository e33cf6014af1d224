#include "core/latin1.h"

#include <algorithm>
#include <stdexcept>

#include "core/characters.h"

std::string latin1(const QString &text, Content content) {
    if (std::ranges::any_of(text, [](QChar character) { return character.unicode() > 255; }))
        throw std::invalid_argument("Invalid string value" +
                                    (content == Content::secret ? "" : ": '" + text.toStdString() + "'"));
    return text.toLatin1().toStdString();
}

std::string ascii(const QString &text, const char *name) {
    if (!is_ascii(text))
        throw std::invalid_argument(std::string(name) + " cannot contain non-ASCII characters");
    return text.toStdString();
}

QString from_latin1(const std::string &bytes) {
    return QString::fromLatin1(bytes.data(), int(bytes.size()));
}
