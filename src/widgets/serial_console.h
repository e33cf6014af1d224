#pragma once

#include <QTimer>
#include <QWidget>

class QComboBox;
class QHexeditWidget;
class QLineEdit;
class QPlainTextEdit;

// A console for a serial line. Shows what was received, as text or as a hex dump, and takes the lines that the user
// enters.
class SerialConsole : public QWidget {
    Q_OBJECT

public:
    struct Limits {
        int input;              // characters
        int history;            // lines that can be chosen again, the empty one included
        int ending_digits = -1; // hexadecimal, of a line ending that the user writes; negative: any number
    };

    explicit SerialConsole(const Limits &limits, QWidget *parent = nullptr);

    void append(const QByteArray &received);
    // Offers a line that wasn't sent once more, unless the user already writes another.
    void put_back(const QString &input);

signals:
    void entered(const QString &input, const QByteArray &line); // the line as it is to be sent, with its ending

private:
    void enter();
    QByteArray line_ending() const;
    QString to_text(QByteArray received);
    void show_waiting_text();
    void clear();

    QPlainTextEdit *text_view_;
    QHexeditWidget *hex_view_;
    QComboBox *input_, *line_ending_;
    QLineEdit *ending_in_hex_;
    QTimer text_timer_;
    QString waiting_text_; // not yet in the view
    char last_received_ = 0;
};
