#include "widgets/mac_clipboard.h"

#include <QtGlobal>

#ifdef Q_OS_MACOS

#include <stdexcept>

#include <QMacPasteboardMime>
#include <QTextCodec>

#include "core/failure.h"

namespace {

const QString UTF8_FLAVOR = "public.utf8-plain-text";
const QString UTF16_FLAVOR = "public.utf16-plain-text";

QTextCodec *codec_for(const QString &flavor) {
    return QTextCodec::codecForName(flavor == UTF8_FLAVOR ? "UTF-8" : "UTF-16");
}

// Qt asks the newest converter first, so this one takes precedence over Qt's own.
class MacPasteboardMimeFixed final : public QMacPasteboardMime {
public:
    MacPasteboardMimeFixed() : QMacPasteboardMime(MIME_ALL) {}

    QString convertorName() override { return "UnicodeTextUtf8Default"; }

    QString flavorFor(const QString &mime) override {
        if (mime == "text/plain")
            return UTF8_FLAVOR;
        const int parameter = mime.indexOf("charset=");
        if (parameter < 0)
            return {};
        const QString charset = mime.mid(parameter + 8).section(';', 0, 0).toLower();
        if (charset == "system")
            return UTF8_FLAVOR;
        if (charset == "iso-106464-ucs-2" || charset == "utf16")
            return UTF16_FLAVOR;
        return {};
    }

    QString mimeFor(QString flavor) override {
        if (flavor == UTF8_FLAVOR)
            return "text/plain";
        if (flavor == UTF16_FLAVOR)
            return "text/plain;charset=utf16";
        return {};
    }

    bool canConvert(const QString &mime, QString flavor) override {
        return mime.startsWith("text/plain") && (flavor == UTF8_FLAVOR || flavor == UTF16_FLAVOR);
    }

    QList<QByteArray> convertFromMime(const QString &, QVariant data, QString flavor) override {
        const QString text = data.toString();
        return {flavor == UTF8_FLAVOR ? text.toUtf8() : codec_for(flavor)->fromUnicode(text)};
    }

    QVariant convertToMime(const QString &mime, QList<QByteArray> data, QString flavor) override {
        QVariant text;
        guard([&] {
            if (data.size() > 1)
                throw std::invalid_argument("Cannot handle multiple data members");
            if (!canConvert(mime, flavor))
                throw std::invalid_argument("Unhandled MIME type: " + mime.toStdString());
            text = codec_for(flavor)->toUnicode(data.value(0));
        });
        return text;
    }
};

} // namespace

void install_clipboard_converter() {
    static MacPasteboardMimeFixed converter;
}

#else

void install_clipboard_converter() {}

#endif
