#include "oxa/programs/program_texts.h"

#include <algorithm>

#include <QDateTime>
#include <QLocale>

#include "core/numbers.h"

namespace oxa {

using Board = QuorbOXA;

const std::vector<BoardChoice> &input_redirections() {
    static const std::vector<BoardChoice> CHOICES{{Board::PROGRAM_STDIO_REDIRECTION_DEV_NULL, "/dev/null"},
                                                  {Board::PROGRAM_STDIO_REDIRECTION_PIPE, "Pipe"},
                                                  {Board::PROGRAM_STDIO_REDIRECTION_FILE, "File"}};
    return CHOICES;
}

const std::vector<BoardChoice> &output_redirections() {
    static const std::vector<BoardChoice> CHOICES{
        {Board::PROGRAM_STDIO_REDIRECTION_DEV_NULL, "/dev/null"},
        {Board::PROGRAM_STDIO_REDIRECTION_FILE, "File"},
        {Board::PROGRAM_STDIO_REDIRECTION_INDIVIDUAL_LOG, "Individual Log Files"},
        {Board::PROGRAM_STDIO_REDIRECTION_CONTINUOUS_LOG, "Continuous Log File"}};
    return CHOICES;
}

const std::vector<BoardChoice> &error_redirections() {
    static const std::vector<BoardChoice> CHOICES = [] {
        std::vector<BoardChoice> choices = output_redirections();
        choices.push_back({Board::PROGRAM_STDIO_REDIRECTION_STDOUT, "Standard Output"});
        return choices;
    }();
    return CHOICES;
}

const std::vector<BoardChoice> &start_modes() {
    static const std::vector<BoardChoice> CHOICES{{Board::PROGRAM_START_MODE_NEVER, "Never"},
                                                  {Board::PROGRAM_START_MODE_ALWAYS, "Always"},
                                                  {Board::PROGRAM_START_MODE_INTERVAL, "Interval"},
                                                  {Board::PROGRAM_START_MODE_CRON, "Cron"}};
    return CHOICES;
}

QString name_of(const std::vector<BoardChoice> &choices, int value) {
    const auto choice = std::ranges::find(choices, value, &BoardChoice::value);
    return choice == choices.end() ? "<unknown>" : choice->name;
}

void add_choices(QComboBox *combo, const std::vector<BoardChoice> &choices, int selected) {
    for (const BoardChoice &choice : choices)
        combo->addItem(choice.name, choice.value);
    combo->setCurrentIndex(combo->findData(selected));
}

void set_current_combo_index_from_data(QComboBox *combo, const QVariant &data) {
    int index = combo->findData(data);
    if (index < 0) {
        combo->addItem("<unknown>", data);
        index = combo->count() - 1;
    }
    combo->setCurrentIndex(index);
}

QString program_name(const ProgramOptions &options) {
    return options.text("name", "<unknown>").left(LONGEST_PROGRAM_NAME);
}

QString get_program_short_status(const ProgramOptions &options, const ProgramStatus &status) {
    if (has_program_start_mode_web_interface(options))
        return "N/A";
    const bool scheduled = status.scheduler_state == Board::PROGRAM_SCHEDULER_STATE_RUNNING;
    if (!status.last_run)
        return scheduled ? "Scheduled" : "Stopped";
    switch (status.last_run->state.state) {
    case Board::PROCESS_STATE_RUNNING:
        return "Running";
    case Board::PROCESS_STATE_ERROR:
        return scheduled ? "Scheduled" : "Error";
    case Board::PROCESS_STATE_EXITED:
        return scheduled ? "Scheduled" : "Exited";
    case Board::PROCESS_STATE_KILLED:
        return scheduled ? "Scheduled" : "Killed";
    case Board::PROCESS_STATE_STOPPED:
        return "Suspended";
    default:
        return "Unknown";
    }
}

QString timestamp_to_date_at_time(qint64 seconds) {
    return QLocale::c().toString(QDateTime::fromSecsSinceEpoch(seconds), "yyyy-MM-dd 'at' HH:mm:ss");
}

QString get_file_display_size(qint64 bytes) {
    if (bytes < 1024)
        return QString("%1 Bytes").arg(bytes);
    if (bytes < 1024 * 1024)
        return fixed(double(bytes) / 1024, 1) + " kiB";
    return fixed(double(bytes) / 1024 / 1024, 1) + " MiB";
}

QRegularExpression program_identifier_pattern() {
    return QRegularExpression(R"(\A[a-zA-Z0-9_][a-zA-Z0-9._-]{2,}\z)");
}

} // namespace oxa
