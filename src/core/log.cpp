#include "core/log.h"

#include <cstdio>

#include <QDateTime>
#include <QFileInfo>
#include <QLocale>

static void write_message(QtMsgType type, const QMessageLogContext &context, const QString &message) {
    if (type != QtCriticalMsg && type != QtFatalMsg)
        return;
    const QString line = QString("%1 <%2> <%3:%4> %5\n")
                             .arg(QLocale::c().toString(QDateTime::currentDateTime(), "yyyy-MM-dd HH:mm:ss"),
                                  type == QtFatalMsg ? "CRITICAL" : "ERROR", QFileInfo(context.file).fileName(),
                                  QString::number(context.line), message);
    std::fputs(qUtf8Printable(line), stderr); // in one call, since other threads write, too
}

void install_log() {
    qInstallMessageHandler(write_message);
}
