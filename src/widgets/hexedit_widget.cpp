#include "widgets/hexedit_widget.h"

#include <algorithm>
#include <cmath>

#include <QApplication>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QFontMetricsF>
#include <QMenu>
#include <QPainter>
#include <QScrollBar>

#include "core/numbers.h"
#include "widgets/readable_color.h"

namespace {

constexpr int MAXIMUM_SIZE = 64 * 1024 * 1024;
constexpr int DROPPED_AT_ONCE = 4 * 1024 * 1024; // drops rarely, since each drop moves all remaining bytes

constexpr QChar UNPRINTABLE_CHAR = '.';

bool is_printable(char byte) {
    return byte >= 0x20 && byte < 0x7F;
}

QChar character(char byte) {
    return is_printable(byte) ? QChar(byte) : UNPRINTABLE_CHAR;
}

} // namespace

QHexeditWidget::QHexeditWidget(const QFont &font, QWidget *parent) : QAbstractScrollArea(parent) {
    QFont fixed_width = font;
    fixed_width.setStyleHint(QFont::Monospace); // in case the family isn't installed
    setFont(fixed_width);
    const QFontMetricsF metrics(fixed_width);
    cell_width_ = metrics.horizontalAdvance('X');
    line_height_ = metrics.height();
    ascent_ = metrics.ascent();
    update_scroll_bars();
}

void QHexeditWidget::appendData(const QByteArray &bytes) {
    const int excess = data_.size() + bytes.size() - MAXIMUM_SIZE;
    if (excess > 0) {
        // Whole rows, so that the bytes stay in their columns.
        const int rows = (excess + DROPPED_AT_ONCE) / bytes_per_row();
        const int dropped = std::min(rows * bytes_per_row(), data_.size());
        data_.remove(0, dropped);
        dropped_ += dropped;
    }
    data_ += bytes;
    deselect();
    update_scroll_bars();
    verticalScrollBar()->setValue(verticalScrollBar()->maximum());
}

void QHexeditWidget::clear() {
    data_.clear();
    dropped_ = 0;
    origin_ = 0;
    deselect();
    update_scroll_bars();
}

void QHexeditWidget::setShowAddress(bool show) {
    show_address_ = show;
    update_scroll_bars();
}

void QHexeditWidget::setShowHexDump(bool show) {
    show_hex_ = show;
    update_scroll_bars();
}

void QHexeditWidget::setShowAsciiDump(bool show) {
    show_ascii_ = show;
    update_scroll_bars();
}

void QHexeditWidget::setShowAddressSeparator(bool show) {
    show_address_separator_ = show;
    update_scroll_bars();
}

void QHexeditWidget::setRowWidth(int words) {
    row_width_ = std::max(words, 1);
    reshape();
}

void QHexeditWidget::setWordWidth(int bytes) {
    if (bytes == 1 || bytes == 2 || bytes == 4 || bytes == 8) {
        word_width_ = bytes;
        reshape();
    }
}

void QHexeditWidget::setAddressOffset(qint64 offset) {
    address_offset_ = offset;
    update_scroll_bars();
}

void QHexeditWidget::reshape() {
    origin_ = 0;
    update_scroll_bars();
}

// --- scrolling --------------------------------------------------------------------------------------------------

int QHexeditWidget::rows_in_view() const {
    return int(viewport()->height() / line_height_);
}

// If the rows are shifted, the first one consists of the bytes before origin_.
int QHexeditWidget::first_visible_offset() const {
    const int offset = verticalScrollBar()->value() * bytes_per_row();
    return offset > 0 && origin_ > 0 ? offset - bytes_per_row() + origin_ : offset;
}

void QHexeditWidget::update_scroll_bars() {
    const int row = bytes_per_row();
    const int shift = origin_ > 0 ? row - origin_ : 0;
    const int rows = (data_.size() + shift + row - 1) / row;
    verticalScrollBar()->setPageStep(std::max(rows_in_view(), 1));
    verticalScrollBar()->setMaximum(std::max(0, rows - rows_in_view()));

    const double hidden = columns().end - viewport()->width();
    horizontalScrollBar()->setPageStep(std::max(int(viewport()->width() / cell_width_), 1));
    horizontalScrollBar()->setMaximum(std::max(0, int(std::ceil(hidden / cell_width_))));
    viewport()->update();
}

void QHexeditWidget::scrollTo(int offset) {
    offset = std::clamp(offset, 0, data_.size());
    origin_ = offset % bytes_per_row();
    update_scroll_bars();
    verticalScrollBar()->setValue((offset + bytes_per_row() - 1) / bytes_per_row());
    scrollContentsBy(0, 0);
}

void QHexeditWidget::scrollContentsBy(int, int) {
    if (verticalScrollBar()->value() == 0 && origin_ > 0) {
        origin_ = 0;
        update_scroll_bars();
    }
    viewport()->update();
}

void QHexeditWidget::resizeEvent(QResizeEvent *) {
    QScrollBar *bar = verticalScrollBar();
    const bool at_end = bar->value() == bar->maximum();
    update_scroll_bars();
    if (at_end) // keep the newest bytes visible
        bar->setValue(bar->maximum());
}

void QHexeditWidget::keyPressEvent(QKeyEvent *event) {
    const int key = event->modifiers() & Qt::ControlModifier ? event->key() : 0;
    const int first = first_visible_offset();
    if (key == Qt::Key_A) {
        selectAll();
    } else if (key == Qt::Key_Home) {
        scrollTo(0);
    } else if (key == Qt::Key_End) {
        scrollTo(data_.size() - bytes_per_row());
    } else if (key == Qt::Key_Up) {
        scrollTo(first - 1);
    } else if (key == Qt::Key_Down) {
        if (first + std::max(rows_in_view(), 1) * bytes_per_row() < data_.size())
            scrollTo(first + 1);
    } else {
        QAbstractScrollArea::keyPressEvent(event);
    }
}

// --- selection --------------------------------------------------------------------------------------------------

void QHexeditWidget::setSelected(int start, int length) {
    selection_start_ = std::clamp(start, 0, data_.size());
    selection_end_ = selection_start_ + std::clamp(length, 0, data_.size() - selection_start_);
    viewport()->update();
}

void QHexeditWidget::selectAll() {
    setSelected(0, data_.size());
}

void QHexeditWidget::deselect() {
    selection_start_ = selection_end_ = -1;
    viewport()->update();
}

bool QHexeditWidget::is_selected(int offset) const {
    return offset >= selection_begin() && offset < qMax(selection_start_, selection_end_);
}

QHexeditWidget::Highlighting QHexeditWidget::column_at(const QPoint &position) const {
    const double x = position.x() + horizontalScrollBar()->value() * cell_width_;
    return show_hex_ && x < columns().line2 ? Highlighting::data : Highlighting::characters;
}

// Returns the offset of the word under the pointer, or the end of the row if the pointer is right of its last word.
int QHexeditWidget::offset_at(const QPoint &position, Highlighting column) const {
    const double x = position.x() + horizontalScrollBar()->value() * cell_width_;
    int word;
    if (column == Highlighting::data) {
        const int word_cells = 2 * word_width_ + 1;
        const int cell = int(std::lround((x - columns().line1) / cell_width_));
        word = std::clamp(cell, 0, row_width_ * word_cells) / word_cells;
    } else {
        const int cell = int(std::floor((x - columns().characters) / cell_width_));
        word = std::clamp(cell, 0, bytes_per_row()) / word_width_;
    }
    const int row = int(std::floor(position.y() / line_height_));
    const int offset = first_visible_offset() + (row * row_width_ + word) * word_width_;
    return std::clamp(offset, 0, data_.size());
}

void QHexeditWidget::mousePressEvent(QMouseEvent *event) {
    if (event->button() != Qt::LeftButton)
        return;
    const Highlighting column = column_at(event->pos());
    const int offset = offset_at(event->pos(), column);
    if (offset < data_.size()) {
        highlighting_ = column;
        setSelected(offset, 0);
    } else {
        deselect();
    }
}

void QHexeditWidget::mouseMoveEvent(QMouseEvent *event) {
    if (highlighting_ == Highlighting::none || selection_start_ < 0) // appendData() has cleared the selection
        return;
    selection_end_ = offset_at(event->pos(), highlighting_);
    viewport()->update();
}

void QHexeditWidget::mouseReleaseEvent(QMouseEvent *event) {
    if (event->button() == Qt::LeftButton)
        highlighting_ = Highlighting::none;
}

void QHexeditWidget::mouseDoubleClickEvent(QMouseEvent *event) {
    if (event->button() == Qt::LeftButton && column_at(event->pos()) == Highlighting::data)
        setSelected(offset_at(event->pos(), Highlighting::data), word_width_);
}

void QHexeditWidget::contextMenuEvent(QContextMenuEvent *event) {
    auto *menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto add_toggle = [&](const QString &text, bool shown, void (QHexeditWidget::*set_shown)(bool)) {
        QAction *action = menu->addAction(text);
        action->setCheckable(true);
        action->setChecked(shown);
        connect(action, &QAction::toggled, this, set_shown);
    };
    add_toggle("Show A&ddress", show_address_, &QHexeditWidget::setShowAddress);
    add_toggle("Show &Hex", show_hex_, &QHexeditWidget::setShowHexDump);
    add_toggle("Show &ASCII", show_ascii_, &QHexeditWidget::setShowAsciiDump);
    menu->addSeparator();
    menu->addAction("&Copy Selection To Clipboard", this, &QHexeditWidget::copySelection);
    menu->popup(event->globalPos());
}

void QHexeditWidget::copySelection() const {
    if (!hasSelectedText())
        return;

    const int row_size = bytes_per_row();
    const QString blank_word(2 * word_width_, ' ');
    QString text;
    const int selection_end = selection_begin() + selectedBytesSize();
    const int first_row = selection_begin() - floor_mod(selection_begin() - origin_, row_size);
    for (int row = first_row; row < selection_end; row += row_size) {
        const int begin = std::max(row, 0);
        const int end = std::min(row + row_size, data_.size());
        if (show_address_)
            text += address_text(begin) + '|';
        if (show_hex_) {
            for (int offset = begin; offset + word_width_ <= end; offset += word_width_) {
                if (is_selected(offset))
                    append_word(text, offset);
                else
                    text += blank_word;
                if (offset + word_width_ < row + row_size)
                    text += ' ';
            }
            text += '|';
        }
        if (show_ascii_) {
            for (int offset = begin; offset < end; ++offset)
                text += is_selected(offset) ? character(data_[offset]) : QChar(' ');
            text += '|';
        }
        text += '\n';
    }

    QClipboard *clipboard = QApplication::clipboard();
    clipboard->setText(text);
    if (clipboard->supportsSelection())
        clipboard->setText(text, QClipboard::Selection);
}

// --- painting ---------------------------------------------------------------------------------------------------

QHexeditWidget::Columns QHexeditWidget::columns() const {
    const double c = cell_width_;
    Columns at{};
    at.line1 = show_address_ ? (2 * address_digits() + show_address_separator_ + 0.75) * c : 0;
    at.hex = at.line1 + 0.5 * c;
    at.line2 = show_hex_ ? at.hex + (row_width_ * (2 * word_width_ + 1) - 0.5) * c : at.line1;
    at.characters = at.line2 + 0.5 * c;
    at.end = show_ascii_ ? at.characters + (bytes_per_row() + 0.5) * c : at.line2;
    return at;
}

int QHexeditWidget::address_digits() const {
    return std::max(QString::number(address(data_.size()) + bytes_per_row(), 16).size(), 4);
}

QString QHexeditWidget::address_text(int row_start) const {
    const auto number = [&](qint64 value) { return QString::number(value, 16).rightJustified(address_digits(), '0'); };
    const qint64 start = address(row_start);
    return number(start) + (show_address_separator_ ? ":" : "") + number(start + bytes_per_row());
}

void QHexeditWidget::append_word(QString &text, int offset) const {
    static constexpr char DIGITS[] = "0123456789abcdef";
    for (int i = offset + word_width_ - 1; i >= offset; --i) { // little-endian
        text += QLatin1Char(DIGITS[data_[i] >> 4 & 0xF]);
        text += QLatin1Char(DIGITS[data_[i] & 0xF]);
    }
}

void QHexeditWidget::paintEvent(QPaintEvent *) {
    QPainter painter(viewport());
    painter.setFont(font());
    painter.translate(-horizontalScrollBar()->value() * cell_width_, 0);

    const Columns at = columns();
    const int height = viewport()->height();
    double top = 0;
    for (int begin = first_visible_offset(); begin < data_.size() && top + line_height_ <= height;
         begin += bytes_per_row(), top += line_height_) {
        const int end = std::min(begin + bytes_per_row(), data_.size());
        if (show_address_) {
            painter.setPen(readable_color(Qt::blue, palette()));
            painter.drawText(QPointF(0, top + ascent_), address_text(begin));
        }
        if (show_hex_)
            paint_hex(painter, {at.hex, top}, begin, end);
        if (show_ascii_)
            paint_characters(painter, {at.characters, top}, begin, end);
    }

    painter.setPen(palette().color(QPalette::Shadow));
    if (show_address_)
        painter.drawLine(QPointF(at.line1, 0), QPointF(at.line1, height));
    if (show_hex_)
        painter.drawLine(QPointF(at.line2, 0), QPointF(at.line2, height));
}

void QHexeditWidget::paint_hex(QPainter &painter, QPointF position, int begin, int end) const {
    const int cells = 2 * word_width_;
    for (int offset = begin; offset + word_width_ <= end; offset += word_width_) {
        const int next = offset + word_width_;
        const int highlighted = !is_selected(offset) ? 0 : next < end && is_selected(next) ? cells + 1 : cells;
        QString word;
        append_word(word, offset);
        paint_text(painter, position, word, palette().color(QPalette::Text), highlighted);
        position.rx() += (cells + 1) * cell_width_;
    }
}

void QHexeditWidget::paint_characters(QPainter &painter, QPointF position, int begin, int end) const {
    const QColor printable = palette().color(QPalette::Text), unprintable = readable_color(Qt::red, palette());
    for (int offset = begin; offset < end; ++offset) {
        const QColor &color = is_printable(data_[offset]) ? printable : unprintable;
        paint_text(painter, position, character(data_[offset]), color, is_selected(offset));
        position.rx() += cell_width_;
    }
}

void QHexeditWidget::paint_text(QPainter &painter, const QPointF &position, const QString &text, const QColor &color,
                                int highlighted_cells) const {
    if (highlighted_cells > 0)
        painter.fillRect(QRectF(position, QSizeF(highlighted_cells * cell_width_, line_height_)),
                         palette().highlight());
    painter.setPen(highlighted_cells > 0 ? palette().color(QPalette::HighlightedText) : color);
    painter.drawText(position + QPointF(0, ascent_), text);
}
