#include "core/utf8.h"

#include <QTextCodec>

static std::optional<QString> decode(const QByteArray &bytes, bool may_end_early) {
    QTextCodec::ConverterState state;
    const QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    if (state.invalidChars > 0 || (state.remainingChars > 0 && !may_end_early))
        return {};
    return text;
}

std::optional<QString> decode_utf8(const QByteArray &bytes) {
    return decode(bytes, false);
}

std::optional<QString> decode_growing_utf8(const QByteArray &bytes) {
    return decode(bytes, true);
}
