#include "oxa/programs/output_log.h"

#include <QScrollBar>

namespace oxa {

QPlainTextEdit *make_output_log() {
    auto *log = new QPlainTextEdit;
    log->setObjectName("edit_log");
    log->setReadOnly(true);
    log->setUndoRedoEnabled(false);
    log->setLineWrapMode(QPlainTextEdit::NoWrap);
    return log;
}

void append_log(QPlainTextEdit *log, const QString &text, LogStyle style) {
    QTextCharFormat format;
    if (style == LogStyle::bold)
        format.setFontWeight(QFont::Bold);
    if (style == LogStyle::preformatted) {
        format.setFontFamily("Monospace");
        format.setFontStyleHint(QFont::Monospace); // if there is no font of that name
    }
    QTextCursor end(log->document());
    end.movePosition(QTextCursor::End);
    if (!log->document()->isEmpty())
        end.insertBlock();
    end.insertText(text, format);
    log->verticalScrollBar()->setValue(log->verticalScrollBar()->maximum());
}

} // namespace oxa
