#pragma once

#include <optional>

#include <QByteArray>
#include <QString>

// Nothing for bytes that are no text: QString::fromUtf8 would put replacement characters there.
std::optional<QString> decode_utf8(const QByteArray &bytes);
// The same for what somebody is still writing: leaves out a character at its end that isn't complete yet.
std::optional<QString> decode_growing_utf8(const QByteArray &bytes);

// For files of the user's, which may be older than UTF-8: otherwise in the encoding of this computer, or in that of
// Windows in western countries.
QString decode_text(const QByteArray &bytes);
