#pragma once

#include <QTimer>
#include <QWidget>

#include "widgets/digit_validators.h"

class QComboBox;
class QHexeditWidget;
class QLineEdit;
class QPlainTextEdit;

// A console for a serial line. Shows received data as text or as a hex dump, and lets the user enter lines to send.
class SerialConsole : public QWidget {
    Q_OBJECT

public:
    struct Options {
        int input;              // maximum length, in characters
        int history;            // maximum number of lines, including an empty one
        int ending_digits = -1; // maximum hexadecimal digits of a custom line ending; negative: unlimited
        // Lets the user enter hexadecimal bytes, too. The input then stays in its field, can also be sent with a
        // button, and enters the history once it was sent. The caller provides the button that clears the console.
        bool takes_bytes = false;
    };

    explicit SerialConsole(const Options &options, QWidget *parent = nullptr);

    void append(const QByteArray &received);
    void clear();
    QWidget *controls() const { return controls_; } // below the text, unless the caller places them elsewhere

    // Report the result of entered(): sent() after success, put_back() after a failure. put_back() restores the input,
    // unless the user is already typing the next line.
    void sent(const QString &input);
    void put_back(const QString &input);

signals:
    void entered(const QString &input, const QByteArray &line); // line: bytes to send, with the line ending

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
