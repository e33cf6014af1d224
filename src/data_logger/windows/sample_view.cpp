#include "data_logger/windows/sample_view.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QShortcut>

#include "data_logger/windows/sample_table.h"
#include "widgets/follow_end.h"

SampleView::SampleView(SampleTable *samples) {
    setObjectName("table_data");
    setModel(samples);
    setEditTriggers(NoEditTriggers);
    setTabKeyNavigation(false); // otherwise the Tab key can't leave the table
    setWordWrap(false);         // otherwise long names are cut after the first word
    for (size_t column = 0; column < widths_.size(); ++column)
        setColumnWidth(int(column), widths_[column]);

    connect(samples, &QAbstractItemModel::rowsInserted, this,
            [this](const QModelIndex &, int first, int last) { make_room(first, last); });
    follow_end(this);
    // By default, the view copies only one cell.
    auto *copy = new QShortcut(QKeySequence::Copy, this, nullptr, nullptr, Qt::WidgetShortcut);
    connect(copy, &QShortcut::activated, this, [this] { copy_selection(); });
}

void SampleView::make_room(int first_row, int last_row) {
    constexpr int ROWS = 20;   // measured per batch, whose rows are much alike
    constexpr int LENGTH = 40; // longer texts have a tool tip
    const int margin = fontMetrics().averageCharWidth() + 4;
    for (int row = std::max(first_row, last_row - ROWS + 1); row <= last_row; ++row) {
        for (size_t column = 0; column < widths_.size(); ++column) {
            const QString text = model()->index(row, int(column)).data().toString().left(LENGTH);
            if (text.startsWith("ERROR[")) // would push the units out of sight
                continue;
            const int width = fontMetrics().horizontalAdvance(text) + margin;
            if (width > widths_[column])
                setColumnWidth(int(column), widths_[column] = width);
        }
    }
}

// Copies the cells in the format of spreadsheets: tabs between columns, line breaks between rows.
void SampleView::copy_selection() const {
    QModelIndexList cells = selectionModel()->selectedIndexes();
    std::sort(cells.begin(), cells.end());
    QString text;
    for (int i = 0; i < cells.size(); ++i) {
        if (i > 0)
            text += cells[i].row() == cells[i - 1].row() ? '\t' : '\n';
        text += cells[i].data().toString();
    }
    if (!cells.isEmpty())
        QGuiApplication::clipboard()->setText(text);
}
