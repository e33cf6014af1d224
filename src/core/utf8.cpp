#include "core/utf8.h"

#include <QTextCodec>

std::optional<QString> decode_utf8(const QByteArray &bytes) {
    QTextCodec::ConverterState state;
    const QString text = QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    if (state.invalidChars > 0 || state.remainingChars > 0)
        return {};
    return text;
}
