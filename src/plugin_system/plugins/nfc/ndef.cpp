#include "plugin_system/plugins/nfc/ndef.h"

#include <stdexcept>

#include <QStringList>

namespace nfc {

constexpr int MAX_MESSAGE = 255;

static Bytes pack_record(char type, const QByteArray &payload) {
    // Header: the message's only record, in the short format, with a type defined by the NFC Forum.
    const QByteArray record = QByteArray("\xd1\x01").append(char(payload.size())).append(type).append(payload);
    if (record.size() > MAX_MESSAGE)
        throw std::length_error("The NDEF message is too long");
    return {record.begin(), record.end()};
}

Bytes pack_ndef_record_text(const QString &text) {
    return pack_record('T', "\2en" + text.toUtf8()); // \2: UTF-8, with a two-letter language code
}

Bytes pack_ndef_record_uri(const QString &uri, int identifier_code) {
    return pack_record('U', char(identifier_code) + uri.toUtf8());
}

QString list_bytes(const Bytes &message) {
    QStringList characters;
    for (const uint8_t byte : message)
        characters += byte >= 0x20 && byte < 0x7f ? QString("'%1'").arg(QChar(byte))
                                                  : QString("'\\x%1'").arg(byte, 2, 16, QChar('0'));
    return '[' + characters.join(", ") + ']';
}

} // namespace nfc
