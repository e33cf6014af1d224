#pragma once

#include <cstdint>
#include <vector>

#include <QString>

namespace nfc {

using Bytes = std::vector<uint8_t>;

// Return an NDEF message with a single short record. Throw std::length_error if it is too long for a module.
Bytes pack_ndef_record_text(const QString &text);
Bytes pack_ndef_record_uri(const QString &uri, int identifier_code); // the code stands for a prefix of the URI

// Formats each byte as a character: ['a', '\x00']
QString list_bytes(const Bytes &message);

} // namespace nfc
