#pragma once

#include <optional>

#include <QByteArray>
#include <QString>

// Returns nothing if the bytes aren't valid UTF-8. QString::fromUtf8() would insert replacement characters instead.
std::optional<QString> decode_utf8(const QByteArray &bytes);
// Like decode_utf8(), for text that is still being written: drops an incomplete character at the end.
std::optional<QString> decode_growing_utf8(const QByteArray &bytes);

// Decodes a user's file, which may predate UTF-8. Falls back to the locale's encoding, then to Windows-1252.
QString decode_text(const QByteArray &bytes);
