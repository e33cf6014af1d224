#include "data_logger/windows/sample_table.h"

#include <algorithm>

#include <QTextDocument>

// A serial line may say a megabyte a minute, which takes seconds to paint. All of it is in the file.
static void shorten(std::string &text) {
    size_t length = 2000; // about a screen, for the tool tip
    if (text.size() <= length)
        return;
    while ((text[length] & 0xC0) == 0x80) // in the middle of a character
        --length;
    text.replace(length, std::string::npos, "…");
}

void SampleTable::add(std::vector<CSVData> samples) {
    // What would leave the table at once isn't worth a row.
    const auto skipped = std::max<qint64>(0, qint64(samples.size()) - MAXIMUM_ROWS);
    samples.erase(samples.begin(), samples.begin() + skipped);
    const int count = int(samples.size());
    const int surplus = std::max(0, rowCount() + count - MAXIMUM_ROWS);
    if (surplus > 0) {
        beginRemoveRows({}, 0, surplus - 1);
        samples_.erase(samples_.begin(), samples_.begin() + surplus);
        removed_ += surplus;
        endRemoveRows();
    }
    removed_ += skipped;
    if (count == 0)
        return;
    for (CSVData &sample : samples)
        shorten(sample.raw_data);
    beginInsertRows({}, rowCount(), rowCount() + count - 1);
    std::move(samples.begin(), samples.end(), std::back_inserter(samples_));
    endInsertRows();
}

void SampleTable::clear() {
    beginResetModel();
    samples_.clear();
    removed_ = 0;
    endResetModel();
}

QVariant SampleTable::data(const QModelIndex &index, int role) const {
    if (role != Qt::DisplayRole && role != Qt::ToolTipRole) // errors are longer than their column
        return {};
    const CSVData &sample = samples_.at(size_t(index.row()));
    const std::string *const texts[] = {&sample.timestamp, &sample.name,     &sample.uid,
                                        &sample.var_name,  &sample.raw_data, &sample.var_unit};
    const QString text = QString::fromStdString(*texts[index.column()]);
    // What came over a serial line could be rich text, and name files that never end.
    return role == Qt::ToolTipRole ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text;
}

QVariant SampleTable::headerData(int section, Qt::Orientation orientation, int role) const {
    static const QStringList TITLES = {"Time", "Name", "UID", "Var", "Raw", "Unit"};
    if (role != Qt::DisplayRole)
        return {};
    return orientation == Qt::Horizontal ? QVariant(TITLES.value(section)) : QVariant(removed_ + section + 1);
}
