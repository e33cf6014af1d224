#pragma once

#include <QPlainTextEdit>

namespace oxa {

enum class LogStyle { plain, bold, preformatted };

// For what happens step by step, and what compilers print.
QPlainTextEdit *make_output_log();
void append_log(QPlainTextEdit *log, const QString &text, LogStyle style = LogStyle::plain); // and shows its end

} // namespace oxa
