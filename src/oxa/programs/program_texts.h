#pragma once

#include <QComboBox>
#include <QRegularExpression>

#include "oxa/programs/languages.h"

// What programs are set to, as choosers and panes show it.
namespace oxa {

struct BoardChoice {
    int value; // of the board: QuorbOXA::PROGRAM_...
    const char *name;
};

// In the order of their choosers.
const std::vector<BoardChoice> &input_redirections();
const std::vector<BoardChoice> &output_redirections();
const std::vector<BoardChoice> &error_redirections();
const std::vector<BoardChoice> &start_modes();

QString name_of(const std::vector<BoardChoice> &choices, int value); // "<unknown>" for an unknown one

// Items have the board's values as their data.
void add_choices(QComboBox *combo, const std::vector<BoardChoice> &choices, int selected);
// Adds "<unknown>" for a value that no item stands for.
void set_current_combo_index_from_data(QComboBox *combo, const QVariant &data);

// "<unknown>" if it has none. No wizard lets a name be longer, but a foreign archive or a script on the board does.
constexpr int LONGEST_PROGRAM_NAME = 256;
QString program_name(const ProgramOptions &options);

// One word for lists: "Running".
QString get_program_short_status(const ProgramOptions &options, const ProgramStatus &status);

QString timestamp_to_date_at_time(qint64 seconds); // "2024-03-01 at 14:05:09"
QString get_file_display_size(qint64 bytes);       // "1.5 kiB"

// An identifier names a folder below the board's "/home/qn/programs".
QRegularExpression program_identifier_pattern();

// Programs are listed in the order in which they came to the board.
template <class Program> bool came_earlier(const Program &a, const Program &b) {
    const auto key = [](const Program &program) {
        return std::pair(program.options.number("first_upload"), program.identifier);
    };
    return key(a) < key(b);
}

} // namespace oxa
