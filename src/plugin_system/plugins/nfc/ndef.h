#pragma once

#include <cstdint>
#include <vector>

#include <QString>

namespace nfc {

using Bytes = std::vector<uint8_t>;

// NDEF messages of a single short record. They throw std::length_error for more than a module takes.
Bytes pack_ndef_record_text(const QString &text);
Bytes pack_ndef_record_uri(const QString &uri, int identifier_code); // the code stands for the beginning of the URI

// Every byte as a character: ['a', '\x00']
QString list_bytes(const Bytes &message);

} // namespace nfc
