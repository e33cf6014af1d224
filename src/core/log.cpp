#include "core/log.h"

#include <cstdio>

#include <QCoreApplication>
#include <QDateTime>
#include <QFileInfo>
#include <QLocale>

static void write_message(QtMsgType type, const QMessageLogContext &context, const QString &message) {
    // The reason for the fatal message that Qt can't use the display, e.g. that it refuses the connection.
    const bool is_reason =
        type == QtWarningMsg && QCoreApplication::startingUp() && QByteArray(context.category).startsWith("qt.qpa.");
    if (type != QtCriticalMsg && type != QtFatalMsg && !is_reason)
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
