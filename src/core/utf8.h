#pragma once

#include <optional>

#include <QByteArray>
#include <QString>

// Nothing for bytes that are no text: QString::fromUtf8 would put replacement characters there.
std::optional<QString> decode_utf8(const QByteArray &bytes);
