#pragma once

#include <QTimer>
#include <QWidget>

#include "widgets/digit_validators.h"

class QComboBox;
class QHexeditWidget;
class QLineEdit;
class QPlainTextEdit;

// A console for a serial line. Shows what was received, as text or as a hex dump, and takes the lines that the user
// enters.
class SerialConsole : public QWidget {
    Q_OBJECT

public:
    struct Options {
        int input;              // characters
        int history;            // lines that can be chosen again, the empty one included
        int ending_digits = -1; // hexadecimal, of a line ending that the user writes; negative: any number
        // The user can also write bytes. A line then stays in its field, from where a button sends it, too, and gets
        // into the history once it was sent. The caller has the button that clears the console.
        bool takes_bytes = false;
    };

    explicit SerialConsole(const Options &options, QWidget *parent = nullptr);

    void append(const QByteArray &received);
    void clear();
    QWidget *controls() const { return controls_; } // below the text, unless the caller places them elsewhere

    // What became of a line that the user has entered. One that wasn't sent is offered once more, unless the user
    // already writes another.
    void sent(const QString &input);
    void put_back(const QString &input);

signals:
    void entered(const QString &input, const QByteArray &line); // the line as it is to be sent, with its ending

private:
    void add_controls();
    void enter();
    QByteArray line_ending() const;
    QString to_text(QByteArray received);
    void show_waiting_text();
    void write_bytes(bool bytes);

    const Options options_;
    QWidget *const controls_;
    QPlainTextEdit *text_view_;
    QHexeditWidget *hex_view_;
    QComboBox *input_, *line_ending_;
    QLineEdit *ending_in_hex_;
    HexValidator bytes_validator_;
    QTimer text_timer_;
    QString waiting_text_; // not yet in the view
    char last_received_ = 0;
};
