#include "oxa/console/terminal_widget.h"

#include <algorithm>

#include <QApplication>
#include <QClipboard>
#include <QKeyEvent>
#include <QPainter>

namespace oxa {

namespace {

constexpr int UPDATE_INTERVAL = 40; // ms
constexpr int FONT_SIZE = 14, MIN_FONT_SIZE = 6;

constexpr QRgb FOREGROUNDS[] = {0x000000, 0xBB0000, 0x00BB00, 0xBBBB00, 0x6666FF, 0xBB00BB, 0x00BBBB, 0xBBBBBB,
                                0x666666, 0xFF0000, 0x00FF00, 0xFFFF00, 0x0000FF, 0xFF00FF, 0x000000, 0xFFFFFF};
constexpr QRgb BACKGROUNDS[] = {0x000000, 0xBB0000, 0x00BB00, 0xBBBB00, 0x0000BB, 0xBB00BB, 0x00BBBB, 0xBBBBBB,
                                0x000000, 0x000000, 0x000000, 0x000000, 0xAAAAAA, 0x000000, 0x000000, 0xFFFFFF};

// Returns the Terminal::pipe() code of a key that isn't a printable character, or an empty text.
QString key_code(int key) {
    switch (key) {
    case Qt::Key_Backspace:
        return "\x7F";
    case Qt::Key_Escape:
        return "\x1b";
    case Qt::Key_Up:
        return "~A";
    case Qt::Key_Down:
        return "~B";
    case Qt::Key_Right:
        return "~C";
    case Qt::Key_Left:
        return "~D";
    case Qt::Key_PageUp:
        return "~1";
    case Qt::Key_PageDown:
        return "~2";
    case Qt::Key_Insert:
        return "~3";
    case Qt::Key_Delete:
        return "~4";
    case Qt::Key_Home:
        return "~H";
    case Qt::Key_End:
        return "~F";
    }
    if (key >= Qt::Key_F1 && key <= Qt::Key_F12)
        return QString("~") + QChar('a' + key - Qt::Key_F1);
    return {};
}

// Placeholder for the second column of a wide character: an invisible space of zero width.
const QChar SECOND_HALF(0x200B);

QString with_second_halves(const QString &text) {
    QString columns;
    for (const QChar character : text) {
        columns += character;
        if (Terminal::columns_of(character) == 2)
            columns += SECOND_HALF;
    }
    return columns;
}

void set_primary_selection(const QString &text) {
    QClipboard *clipboard = QApplication::clipboard();
    if (clipboard->supportsSelection())
        clipboard->setText(text, QClipboard::Selection);
}

} // namespace

TerminalWidget::TerminalWidget() {
#if defined(Q_OS_MACOS)
    QFont font("Courier");
#else
    QFont font("Monospace");
#endif
    font.setStyleHint(QFont::TypeWriter);
    font.setPixelSize(FONT_SIZE);
    setFont(font);
    setFocusPolicy(Qt::StrongFocus);
    setAttribute(Qt::WA_InputMethodEnabled); // for characters that take several keys
    setAttribute(Qt::WA_OpaquePaintEvent);
    setContextMenuPolicy(Qt::PreventContextMenu);
    setCursor(Qt::IBeamCursor);
    setEnabled(false);
    update_timer_.setSingleShot(true);
    update_timer_.callOnTimeout(this, &TerminalWidget::refresh);
    reset();
}

void TerminalWidget::execute(const QString &port) {
    session_ = std::make_unique<SerialSession>(
        port, this, [this] { update_screen(); }, [this](const Failure &failure) { emit failed(failure); });
    setEnabled(true);
    refresh();
}

void TerminalWidget::stop() {
    session_.reset();
    press_pos_.reset();
    setEnabled(false);
}

void TerminalWidget::send(const QString &keys) {
    if (session_)
        session_->write(keys);
}

// Limits the refresh rate, since the host may print faster than a user can read.
void TerminalWidget::update_screen() {
    const qint64 elapsed = last_update_.isValid() ? last_update_.elapsed() : UPDATE_INTERVAL;
    update_timer_.start(int(std::max<qint64>(0, UPDATE_INTERVAL - elapsed)));
}

void TerminalWidget::refresh() {
    if (!session_)
        return;
    last_update_.start();
    Terminal::Dump screen = session_->dump();
    if (screen == screen_)
        return;
    screen_ = std::move(screen);
    picture_ = {};
    update();
}

void TerminalWidget::reset() {
    const QFontMetrics metrics(font());
    for (int i = 0; i <= COLUMNS; ++i)
        char_width_[size_t(i)] = metrics.horizontalAdvance(QString(i, ' '));
    line_height_ = metrics.height();
    setFixedSize(char_width_.back(), ROWS * line_height_);
    picture_ = {};
    refresh();
    update();
}

void TerminalWidget::zoom(int pixels) {
    QFont font = this->font();
    font.setPixelSize(std::max(MIN_FONT_SIZE, font.pixelSize() + pixels));
    setFont(font);
    reset();
}

void TerminalWidget::paintEvent(QPaintEvent *) {
    if (picture_.isNull())
        picture_ = paint_screen();
    QPainter painter(this);
    painter.drawPixmap(0, 0, picture_);
    if (selection_.isEmpty())
        return;
    const int left = char_width_[size_t(selection_.left())];
    painter.setPen(QColor(200, 200, 200, 50));
    painter.setBrush(QColor(230, 230, 230, 50));
    painter.drawRect(left, selection_.top() * line_height_,
                     char_width_[size_t(selection_.left() + selection_.width())] - left,
                     selection_.height() * line_height_);
}

QPixmap TerminalWidget::paint_screen() const {
    QPixmap picture(size() * devicePixelRatioF());
    picture.setDevicePixelRatio(devicePixelRatioF());
    picture.fill(BACKGROUNDS[Terminal::DEFAULT_BACKGROUND]);
    QPainter painter(&picture);
    painter.setFont(font());
    const QFontMetrics metrics(font());
    const auto draw = [&](int column, int row, const QString &text) {
        painter.drawText(char_width_[size_t(column)], row * line_height_ + metrics.ascent(), text);
    };
    for (int row = 0; row < std::min(ROWS, int(screen_.lines.size())); ++row) {
        int column = 0;
        for (const Terminal::Run &run : screen_.lines[size_t(row)]) {
            const QString columns = with_second_halves(run.text).left(COLUMNS - column);
            const int width = char_width_[size_t(column + columns.size())] - char_width_[size_t(column)];
            painter.fillRect(char_width_[size_t(column)], row * line_height_, width, line_height_,
                             QColor(BACKGROUNDS[run.background]));
            painter.setPen(QColor(FOREGROUNDS[run.foreground]));
            if (metrics.horizontalAdvance(columns) == width) {
                draw(column, row, columns);
            } else { // characters from a fallback font have a different width
                for (int i = 0; i < columns.size(); ++i)
                    draw(column + i, row, columns.mid(i, 1));
            }
            column += columns.size();
        }
    }
    return picture;
}

void TerminalWidget::keyPressEvent(QKeyEvent *event) {
    // On many keyboards "+" needs the shift key.
    if ((event->modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier)) == Qt::ControlModifier) {
        if (event->key() == Qt::Key_Plus)
            return zoom_in();
        if (event->key() == Qt::Key_Minus)
            return zoom_out();
    }
    const QString code = key_code(event->key());
    if (code.isEmpty())
        type(event->text());
    else
        send(code);
}

void TerminalWidget::inputMethodEvent(QInputMethodEvent *event) {
    type(event->commitString());
}

void TerminalWidget::type(QString text) {
    if (!text.isEmpty())
        send(text.replace('~', "~~"));
}

void TerminalWidget::mousePressEvent(QMouseEvent *event) {
    press_pos_.reset();
    if (event->button() == Qt::RightButton)
        return;
    selection_ = {};
    update();
    if (event->button() == Qt::LeftButton)
        press_pos_ = event->pos();
    else if (event->button() == Qt::MiddleButton)
        type(QApplication::clipboard()->text(QClipboard::Selection));
}

void TerminalWidget::mouseMoveEvent(QMouseEvent *event) {
    if (press_pos_)
        select(cells_between(*press_pos_, event->pos()));
}

// Returns the same columns of all rows between the two points. Columns are rounded to the nearest gap between
// characters, but include at least the character under the pointer.
QRect TerminalWidget::cells_between(QPoint press, QPoint pointer) const {
    const double char_width = double(char_width_.back()) / COLUMNS;
    const auto row = [&](QPoint point) { return std::clamp(point.y() / line_height_, 0, ROWS - 1); };
    const auto gap = [&](QPoint point) { return std::clamp(qRound(point.x() / char_width), 0, COLUMNS); };
    const auto [top, bottom] = std::minmax({row(press), row(pointer)});
    auto [left, right] = std::minmax({gap(press), gap(pointer)});
    if (left == right) {
        left = std::clamp(int(pointer.x() / char_width), 0, COLUMNS - 1);
        right = left + 1;
    }
    return QRect(left, top, right - left, bottom - top + 1);
}

void TerminalWidget::mouseDoubleClickEvent(QMouseEvent *event) {
    press_pos_.reset();
    if (event->button() != Qt::LeftButton)
        return;
    const int row = std::clamp(event->y() / line_height_, 0, ROWS - 1);
    const QString text = row_text(row);
    const auto is_in_word = [&](int column) {
        return text[column].isLetterOrNumber() || text[column] == '_' || text[column] == SECOND_HALF;
    };
    int begin = std::clamp(event->x() * COLUMNS / width(), 0, std::max(0, text.size() - 1));
    int end = begin;
    while (begin > 0 && is_in_word(begin - 1))
        --begin;
    while (end < text.size() && is_in_word(end))
        ++end;
    select(QRect(begin, row, end - begin, 1));
}

void TerminalWidget::select(const QRect &cells) {
    selection_ = cells;
    update();
    if (!cells.isEmpty())
        set_primary_selection(text_selection());
}

QString TerminalWidget::row_text(int row) const {
    QString text;
    if (row < int(screen_.lines.size())) {
        for (const Terminal::Run &run : screen_.lines[size_t(row)])
            text += with_second_halves(run.text);
    }
    return text.left(COLUMNS); // the host may have made its screen wider
}

QString TerminalWidget::text_selection() const {
    QStringList rows;
    for (int row = selection_.top(); row <= selection_.bottom(); ++row)
        rows += row_text(row).mid(selection_.left(), selection_.width()).remove(SECOND_HALF);
    return rows.join('\n');
}

void TerminalWidget::copy_selection_to_clipboard() const {
    if (!selection_.isEmpty())
        QApplication::clipboard()->setText(text_selection());
}

} // namespace oxa
