#include "oxa/programs/panes/logs_info.h"

#include <QDateTime>
#include <QLocale>

#include "oxa/programs/panes/log_view.h"

namespace oxa {

constexpr int FILE_NAME_ROLE = Qt::UserRole + 10;
static const QString CONTINUOUS = "Continuous"; // row for the continuous logs

std::optional<LogName> parse_log_name(const QString &file_name) {
    const QStringList parts = file_name.split('_');
    const QString &stream = parts.last();
    if (stream != "stdout.log" && stream != "stderr.log")
        return {};
    if (parts.size() == 2 && parts[0] == "continuous")
        return LogName{stream, {}};
    if (parts.size() != 3)
        return {};
    bool is_number;
    const qint64 microseconds = parts[1].section('+', 0, 0).toLongLong(&is_number);
    const qint64 started = microseconds / 1'000'000;
    // Rejects other files that happen to have such a name: no log is from the year 10000.
    if (!is_number || started < 0 || started > 253'402'300'799)
        return {};
    return LogName{stream, started};
}

ProgramInfoLogs::ProgramInfoLogs(const BoardContext &board, const QString &root_directory)
    : ProgramInfoListing(board, root_directory,
                         {.name = "Logs",
                          .folder = "/log/",
                          .script = "program_logs_list",
                          .columns = {"Date/Time", "Size"},
                          .name_width = 250,
                          .order = Qt::DescendingOrder,
                          .all_kinds = "logs",
                          .shows_deletion = false,
                          .open_row = CONTINUOUS}) {
    add_button("Download", "button_download_logs", SELECTION, [this] { download(); });
    add_button("View", "button_view_log", ONE_FILE, [this] { open(selected_rows().front()); });
    add_button("Delete", "button_delete_logs", SELECTION, [this] { delete_selected(); });
}

int ProgramInfoLogs::build_tree(const nlohmann::json &listing, QStandardItem *root) {
    std::map<QStringList, std::pair<QStandardItem *, qint64>> groups; // items and total sizes, by path in the tree
    const std::function<QStandardItem *(const QStringList &, qint64)> grow_group = [&](const QStringList &path,
                                                                                       qint64 size) {
        if (path.isEmpty())
            return root;
        QStandardItem *parent = grow_group(path.mid(0, path.size() - 1), size);
        auto &[item, total] = groups[path];
        if (!item)
            parent->appendRow(item = make_item(path.last(), GROUP));
        parent->setChild(item->row(), 1, make_size_item(total += size));
        return item;
    };
    for (const auto &[key, value] : listing.items()) {
        const QString file_name = QString::fromStdString(key);
        const auto name = parse_log_name(file_name);
        if (!name)
            continue;
        const qint64 size = value;
        QStringList path = {CONTINUOUS};
        if (name->started) {
            const QDateTime time = QDateTime::fromSecsSinceEpoch(*name->started);
            path = QStringList{QLocale::c().toString(time, "yyyy-MM-dd"), QLocale::c().toString(time, "HH:mm:ss")};
        }
        QStandardItem *log = make_item(name->stream, FILE);
        log->setData(file_name, FILE_NAME_ROLE);
        grow_group(path, size)->appendRow({log, make_size_item(size)});
    }
    return 0;
}

QString ProgramInfoLogs::path_of(const QStandardItem *item) const {
    return item->data(FILE_NAME_ROLE).toString();
}

void ProgramInfoLogs::open(QStandardItem *log) {
    (new ProgramInfoLogsView(this, board_.session, folder_ + path_of(log)))->open();
}

} // namespace oxa
