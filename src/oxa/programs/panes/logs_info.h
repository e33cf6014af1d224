#pragma once

#include "oxa/programs/panes/listing_info.h"

namespace oxa {

// The program's output, in its folder "log". Each run has its own logs, or all runs share continuous ones.
class ProgramInfoLogs final : public ProgramInfoListing {
    Q_OBJECT

public:
    ProgramInfoLogs(const BoardContext &board, const QString &root_directory);

private:
    int build_tree(const nlohmann::json &listing, QStandardItem *root) override;
    QString path_of(const QStandardItem *item) const override;
    void open(QStandardItem *log) override;
};

// Parts of a log's name, e.g. "continuous_stdout.log" or "2016-04-08T100000_1460109600000000_stderr.log".
struct LogName {
    QString stream;                // "stdout.log" or "stderr.log"
    std::optional<qint64> started; // in seconds since 1970; nullopt for a continuous log
};
std::optional<LogName> parse_log_name(const QString &file_name); // nullopt for other files

} // namespace oxa
