#pragma once

#include <array>
#include <memory>
#include <optional>

#include <QElapsedTimer>
#include <QPixmap>
#include <QTimer>
#include <QWidget>

#include "core/failure.h"
#include "oxa/console/serial_session.h"

namespace oxa {

// Screen and keyboard of a terminal on a serial port. Ignores keys and the mouse while it has no port.
class TerminalWidget final : public QWidget {
    Q_OBJECT

public:
    TerminalWidget();

    void execute(const QString &port); // connects to the host on this serial port
    void stop();
    bool is_connected() const { return session_ != nullptr; }
    void send(const QString &keys); // in the format of Terminal::pipe()

    QString text_selection() const;
    void copy_selection_to_clipboard() const;

    void reset(); // adapts the size to the font
    void zoom_in() { zoom(2); }
    void zoom_out() { zoom(-2); }

signals:
    void failed(const Failure &failure); // the port couldn't be opened: a SerialPortError

protected:
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    bool focusNextPrevChild(bool) override { return false; } // the host gets the Tab key
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;

private:
    static constexpr int COLUMNS = SerialSession::COLUMNS, ROWS = SerialSession::ROWS;

    void update_screen();
    void refresh();
    QPixmap paint_screen() const;
    void zoom(int pixels);
    void type(QString text);
    void select(const QRect &cells);
    QRect cells_between(QPoint press, QPoint pointer) const;
    QString row_text(int row) const;

    std::unique_ptr<SerialSession> session_;
    Terminal::Dump screen_;
    QPixmap picture_; // of the screen; null when it has changed
    QTimer update_timer_;
    QElapsedTimer last_update_;

    std::array<int, COLUMNS + 1> char_width_{}; // of 0, 1, 2 ... characters
    int line_height_ = 1;

    std::optional<QPoint> press_pos_;
    QRect selection_; // in cells
};

} // namespace oxa
