#include "core/utf8.h"

#include <QTextCodec>

static std::optional<QString> decode(const QByteArray &bytes, const QTextCodec *codec, bool may_end_early = false) {
    QTextCodec::ConverterState state;
    const QString text = codec->toUnicode(bytes.constData(), bytes.size(), &state);
    if (state.invalidChars > 0 || (state.remainingChars > 0 && !may_end_early))
        return {};
    return text;
}

std::optional<QString> decode_utf8(const QByteArray &bytes) {
    return decode(bytes, QTextCodec::codecForName("UTF-8"));
}

std::optional<QString> decode_growing_utf8(const QByteArray &bytes) {
    return decode(bytes, QTextCodec::codecForName("UTF-8"), true);
}

QString decode_text(const QByteArray &bytes) {
    if (const auto text = decode_utf8(bytes))
        return *text;
    if (const auto text = decode(bytes, QTextCodec::codecForLocale()))
        return *text;
    return QTextCodec::codecForName("Windows-1252")->toUnicode(bytes);
}
