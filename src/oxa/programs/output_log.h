#pragma once

#include <QPlainTextEdit>

namespace oxa {

enum class LogStyle { plain, bold, preformatted };

// Makes a read-only view for progress messages and compiler output.
QPlainTextEdit *make_output_log();
void append_log(QPlainTextEdit *log, const QString &text, LogStyle style = LogStyle::plain); // and scrolls to the end

} // namespace oxa
