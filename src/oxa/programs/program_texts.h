#pragma once

#include <QComboBox>
#include <QRegularExpression>

#include "oxa/programs/languages.h"

// Texts for the settings and states of programs, as shown in choosers and panes.
namespace oxa {

struct BoardChoice {
    int value; // one of QuorbOXA::PROGRAM_...
    const char *name;
};

// In the order in which the choosers show them.
const std::vector<BoardChoice> &input_redirections();
const std::vector<BoardChoice> &output_redirections();
const std::vector<BoardChoice> &error_redirections();
const std::vector<BoardChoice> &start_modes();

QString name_of(const std::vector<BoardChoice> &choices, int value); // "<unknown>" if there is none

// Adds an item for each choice, with its value as data.
void add_choices(QComboBox *combo, const std::vector<BoardChoice> &choices, int selected);
// Adds an item "<unknown>" if none has this data.
void set_current_combo_index_from_data(QComboBox *combo, const QVariant &data);

// Limit of the wizards. Scripts on the board, and archives from elsewhere, may contain longer names.
constexpr int LONGEST_PROGRAM_NAME = 256;
QString program_name(const ProgramOptions &options); // truncates long names; "<unknown>" if there is none

// Returns one word for lists, e.g. "Running".
QString get_program_short_status(const ProgramOptions &options, const ProgramStatus &status);

QString timestamp_to_date_at_time(qint64 seconds); // "2024-03-01 at 14:05:09"
QString get_file_display_size(qint64 bytes);       // "1.5 kiB"

// Identifiers are also the names of the programs' folders in "/home/qn/programs" on the board.
QRegularExpression program_identifier_pattern();

// Compares programs by the time of their first upload, for sorted lists.
template <class Program> bool came_earlier(const Program &a, const Program &b) {
    const auto key = [](const Program &program) {
        return std::pair(program.options.number("first_upload"), program.identifier);
    };
    return key(a) < key(b);
}

} // namespace oxa
