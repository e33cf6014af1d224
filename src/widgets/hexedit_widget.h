#pragma once

#include <QAbstractScrollArea>
#include <QByteArray>

// A read-only hex dump to which received bytes are appended. The user can select bytes with the mouse or the keyboard,
// and copy them as text. Only the newest 64 MiB are kept.
class QHexeditWidget : public QAbstractScrollArea {
    Q_OBJECT

public:
    explicit QHexeditWidget(const QFont &font, QWidget *parent = nullptr); // a fixed-width font

    void appendData(const QByteArray &bytes); // deselects and scrolls to the end
    void clear();
    const QByteArray &allBytes() const { return data_; }
    int dataSize() const { return data_.size(); }

    void setShowAddress(bool show);
    void setShowHexDump(bool show);
    void setShowAsciiDump(bool show);
    void setShowAddressSeparator(bool show);
    bool showAddress() const { return show_address_; }
    bool showHexDump() const { return show_hex_; }
    bool showAsciiDump() const { return show_ascii_; }
    bool showAddressSeparator() const { return show_address_separator_; }

    void setRowWidth(int words);
    void setWordWidth(int bytes); // 1, 2, 4 or 8
    void setAddressOffset(qint64 offset);
    int rowWidth() const { return row_width_; }
    int wordWidth() const { return word_width_; }
    qint64 addressOffset() const { return address_offset_; }

    // Offsets count from the oldest byte kept, addresses from the first byte since clear(), plus addressOffset().
    void scrollTo(int offset);
    qint64 firstVisibleAddress() const { return address(first_visible_offset()); }

    void setSelected(int start, int length);
    void selectAll();
    void deselect();
    bool hasSelectedText() const { return selectedBytesSize() > 0; }
    qint64 selectedBytesAddress() const { return address(selection_begin()); }
    int selectedBytesSize() const { return qAbs(selection_end_ - selection_start_); }

    void copySelection() const; // to the clipboard and the primary selection

protected:
    void paintEvent(QPaintEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;
    void scrollContentsBy(int dx, int dy) override;
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void contextMenuEvent(QContextMenuEvent *event) override;

private:
    enum class Highlighting { none, data, characters };

    // Horizontal positions of the columns, in pixels from the left edge of the content.
    struct Columns {
        double hex, characters; // first character of each column
        double line1, line2, end;
    };
    Columns columns() const;

    int bytes_per_row() const { return row_width_ * word_width_; }
    int rows_in_view() const;
    int first_visible_offset() const;
    void update_scroll_bars();
    void reshape(); // after a change of the row width

    qint64 address(qint64 offset) const { return address_offset_ + dropped_ + offset; }
    int address_digits() const;
    QString address_text(int row_start) const;
    void append_word(QString &text, int offset) const;

    int selection_begin() const { return qMin(selection_start_, selection_end_); }
    bool is_selected(int offset) const;
    int offset_at(const QPoint &position, Highlighting column) const;
    Highlighting column_at(const QPoint &position) const;

    void paint_hex(QPainter &painter, QPointF position, int begin, int end) const;
    void paint_characters(QPainter &painter, QPointF position, int begin, int end) const;
    void paint_text(QPainter &painter, const QPointF &position, const QString &text, const QColor &color,
                    int highlighted_cells) const;

    QByteArray data_;
    qint64 dropped_ = 0; // number of old bytes removed
    int row_width_ = 16;
    int word_width_ = 1;
    bool show_address_ = true;
    bool show_hex_ = true;
    bool show_ascii_ = true;
    bool show_address_separator_ = true;
    qint64 address_offset_ = 0;
    int origin_ = 0; // offset of the first full row; above 0 if the view was scrolled by single bytes
    int selection_start_ = -1;
    int selection_end_ = -1;
    Highlighting highlighting_ = Highlighting::none;
    double cell_width_;
    double line_height_;
    double ascent_;
};
