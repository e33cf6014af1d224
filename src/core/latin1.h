#pragma once

#include <string>

#include <QString>

// Devices take one byte for each character. Throws std::invalid_argument for text that has others, and names the text
// unless it is a secret: the message may be shown, logged and reported.
enum class Content { plain, secret };
std::string latin1(const QString &text, Content content = Content::plain);

// For the names and secrets in a device's settings, which take only ASCII. The exception's text is for the user:
// "SSID cannot contain non-ASCII characters".
std::string ascii(const QString &text, const char *name);

// What a device sent, back as text.
QString from_latin1(const std::string &bytes);
