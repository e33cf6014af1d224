#include "data_logger/windows/sample_table.h"

#include <algorithm>

#include <QTextDocument>

static constexpr int TOOL_TIP_LENGTH = 2000; // about a screen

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
    return role == Qt::ToolTipRole ? Qt::convertFromPlainText(text.left(TOOL_TIP_LENGTH), Qt::WhiteSpaceNormal) : text;
}

QVariant SampleTable::headerData(int section, Qt::Orientation orientation, int role) const {
    static const QStringList TITLES = {"Time", "Name", "UID", "Var", "Raw", "Unit"};
    if (role != Qt::DisplayRole)
        return {};
    return orientation == Qt::Horizontal ? QVariant(TITLES.value(section)) : QVariant(removed_ + section + 1);
}
