#pragma once

#include "oxa/programs/panes/listing_info.h"

namespace oxa {

// What the program has printed: its folder "log". Each run has logs of its own, or all together have one.
class ProgramInfoLogs final : public ProgramInfoListing {
    Q_OBJECT

public:
    ProgramInfoLogs(const BoardContext &board, const QString &root_directory);

private:
    int build_tree(const nlohmann::json &listing, QStandardItem *root) override;
    QString path_of(const QStandardItem *item) const override;
    void open(QStandardItem *log) override;
};

// The name of a log tells what is in it: "continuous_stdout.log", "2016-04-08T100000_1460109600000000_stderr.log"
struct LogName {
    QString stream;                // "stderr.log"
    std::optional<qint64> started; // in seconds since 1970; nothing for one that goes on from run to run
};
std::optional<LogName> parse_log_name(const QString &file_name); // nothing for other files

} // namespace oxa
