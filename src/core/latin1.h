#pragma once

#include <string>

#include <QString>

// Encodes text for a device, one byte per character. Throws std::invalid_argument for characters that don't fit.
// Secrets are left out of the exception's message, which may be shown, logged and reported.
enum class Content { plain, secret };
std::string latin1(const QString &text, Content content = Content::plain);

// Encodes names and secrets for a device's settings, which accept only ASCII. The exception's message is meant for the
// user: "SSID cannot contain non-ASCII characters".
std::string ascii(const QString &text, const char *name);

// Decodes text received from a device.
QString from_latin1(const std::string &bytes);
