#include "data_logger/windows/sample_table.h"

#include <algorithm>

#include <QTextDocument>

// A minute of serial input can be a megabyte, which takes seconds to paint. The CSV file has the full text.
static void shorten(std::string &text) {
    size_t length = 2000; // fills about one screen in the tool tip
    if (text.size() <= length)
        return;
    while ((text[length] & 0xC0) == 0x80) // don't cut a UTF-8 character in two
        --length;
    text.replace(length, std::string::npos, "…");
}

void SampleTable::add(std::vector<CSVData> samples) {
    // Skip samples that would be removed again at once.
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
    if (role != Qt::DisplayRole && role != Qt::ToolTipRole) // tool tip: errors don't fit into their column
        return {};
    const CSVData &sample = samples_.at(size_t(index.row()));
    const std::string *const texts[] = {&sample.timestamp, &sample.name,     &sample.uid,
                                        &sample.var_name,  &sample.raw_data, &sample.var_unit};
    const QString text = QString::fromStdString(*texts[index.column()]);
    // Qt could mistake serial input for rich text, and load the files it refers to, even endless ones.
    return role == Qt::ToolTipRole ? Qt::convertFromPlainText(text, Qt::WhiteSpaceNormal) : text;
}

QVariant SampleTable::headerData(int section, Qt::Orientation orientation, int role) const {
    static const QStringList TITLES = {"Time", "Name", "UID", "Var", "Raw", "Unit"};
    if (role != Qt::DisplayRole)
        return {};
    return orientation == Qt::Horizontal ? QVariant(TITLES.value(section)) : QVariant(removed_ + section + 1);
}
