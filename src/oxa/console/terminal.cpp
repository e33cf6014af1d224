#include "oxa/console/terminal.h"

#include <algorithm>
#include <charconv>
#include <utility>

namespace oxa {

namespace {

enum Control : char16_t { BS = 8, HT, LF, VT, FF, CR, SO, SI, CAN = 24, SUB = 26, ESC };

// Attributes of a cell
constexpr int BACKGROUND = 16, FOREGROUND = 20; // bit positions
constexpr std::uint32_t UNDERLINE = 1 << 24, INVERSE = 1 << 25, CONCEALED = 1 << 26;
constexpr std::uint32_t DEFAULT_ATTR = Terminal::DEFAULT_FOREGROUND << FOREGROUND | Terminal::DEFAULT_BACKGROUND
                                                                                        << BACKGROUND;

constexpr int GRAPHICS = 2;
constexpr char16_t GRAPHICS_OF_0X60[] = u"\u25CA\u2026\u2022?\u00B6?\u00B0\u00B1??+++++\u00AF\u2014\u2014\u2014_++++|"
                                        u"\u2264\u2265\u00B6\u2260\u00A3\u00B7\u007F";

constexpr int MAX_LENGTH = 32;   // of an escape sequence
constexpr int MAX_NUMBER = 9999; // larger than any screen
constexpr int MAX_REPEATS = 2000;

std::uint32_t with_color(std::uint32_t attr, int shift, int color) {
    return (attr & ~(0xFu << shift)) | std::uint32_t(color) << shift;
}

std::vector<int> parse_numbers(std::string_view text) {
    std::vector<int> numbers;
    for (;;) {
        const std::string_view word = text.substr(0, text.find(';'));
        int number = -1;
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
        if (error == std::errc::result_out_of_range)
            number = MAX_NUMBER;
        else if (end != word.data() + word.size())
            number = -1;
        numbers.push_back(std::min(number, MAX_NUMBER));
        if (word.size() == text.size())
            return numbers;
        text.remove_prefix(word.size() + 1);
    }
}

QString key_sequence(char16_t code, bool cursor_keys) {
    static const QString ARROWS = "ABCDFH";
    static const char *const EDITING[] = {"5", "6", "2", "3"}; // page up and down, insert, delete
    static const char *const FUNCTION[] = {"15", "17", "18", "19", "20", "21", "23", "24"}; // F5 to F12
    if (code == '~')
        return "~";
    if (ARROWS.contains(QChar(code)))
        return (cursor_keys ? "\x1bO" : "\x1b[") + QString(QChar(code));
    if (code >= '1' && code <= '4')
        return QString("\x1b[%1~").arg(EDITING[code - '1']);
    if (code >= 'a' && code <= 'd')
        return "\x1bO" + QString(QChar(code - 'a' + 'P'));
    if (code >= 'e' && code <= 'l')
        return QString("\x1b[%1~").arg(FUNCTION[code - 'e']);
    return {};
}

} // namespace

Terminal::Terminal(int w, int h) {
    attr_ = DEFAULT_ATTR;
    set_size(w, h);
    reset_soft();
}

bool Terminal::set_size(int w, int h) {
    if (w < 2 || w > 256 || h < 2 || h > 256)
        return false;
    w_ = w;
    h_ = h;
    reset_screen();
    return true;
}

void Terminal::reset_hard() {
    attr_ = DEFAULT_ATTR;
    utf8_ = {};
    in_key_code_ = false;
    last_character_ = 0;
    sequence_ = {};
    answer_.clear();
    saved_position_.reset();
    reset_screen();
    reset_soft();
}

void Terminal::reset_screen() {
    screen_.assign(size_t(w_ * h_), blank());
    screen2_ = screen_;
    scroll_area_y0_ = 0;
    scroll_area_y1_ = h_;
    cx_ = cy_ = 0;
    tab_stops_.clear();
    for (int column = 0; column < w_; column += 8)
        tab_stops_.push_back(column);
}

void Terminal::reset_soft() {
    attr_ = DEFAULT_ATTR;
    scroll_area_y0_ = 0;
    scroll_area_y1_ = h_;
    charsets_ = {};
    single_shift_ = false;
    select_screen(false);
    modes_ = {};
    saved_ = saved2_ = saved_state();
}

void Terminal::write(std::string_view received) {
    for (const char byte : received)
        decode(std::uint8_t(byte));
}

QByteArray Terminal::read() {
    return std::exchange(answer_, {});
}

void Terminal::decode(std::uint8_t byte) {
    if (utf8_.expected == 0) {
        if (byte < 0x80)
            take(byte);
        else if ((byte & 0xE0) == 0xC0)
            utf8_ = {1, 0, byte & 0x1Fu};
        else if ((byte & 0xF0) == 0xE0)
            utf8_ = {2, 0, byte & 0x0Fu};
        else if ((byte & 0xF8) == 0xF0)
            utf8_ = {3, 0, byte & 0x07u};
        else
            take('?');
        return;
    }
    ++utf8_.received;
    if ((byte & 0xC0) != 0x80) {
        // Prints one "?" for each byte, including this one.
        for (int bytes = std::exchange(utf8_, {}).received + 1; bytes > 0; --bytes)
            take('?');
        return;
    }
    utf8_.character = utf8_.character << 6 | (byte & 0x3F);
    if (utf8_.received < utf8_.expected)
        return;
    const std::uint32_t character = std::exchange(utf8_, {}).character;
    if (character <= 0xFFFF)
        take(char16_t(character));
}

void Terminal::take(char16_t character) {
    if (parse(character))
        return;
    last_character_ = character;
    if (character < ' ')
        execute_control(character);
    else
        print(character);
}

// Returns whether the character is part of an escape sequence. Control characters are executed even inside of one.
bool Terminal::parse(char16_t character) {
    if (character == ESC) {
        sequence_ = {.state = Sequence::ESCAPE};
        return true;
    }
    if (character >= 0x80 && character <= 0x9F) { // short for ESC and another character
        sequence_ = {.state = Sequence::ESCAPE};
        return parse(character - 0x40);
    }
    if (character == SO || character == SI)
        charsets_.selected = character == SO;

    if (sequence_.state == Sequence::NONE)
        return false;
    if (sequence_.state == Sequence::STRING) {
        if (character < ' ')
            sequence_ = {};
        return character >= ' ';
    }
    if (character == CAN || character == SUB) {
        sequence_ = {};
        return true;
    }
    if (character < ' ')
        return false;
    if (++sequence_.length > MAX_LENGTH) {
        sequence_ = {};
        return false;
    }

    if (sequence_.state == Sequence::CONTROL && character >= 0x30 && character <= 0x3F) {
        sequence_.parameters += char(character);
        return true;
    }
    sequence_.function += character < 0x7F ? char(character) : '\x7F'; // matches no function
    if (character <= 0x2F)
        return true;
    const Sequence sequence = std::exchange(sequence_, {});
    if (sequence.state == Sequence::ESCAPE) {
        execute_escape(sequence.function);
        return true;
    }
    Parameters parameters;
    std::string_view numbers = sequence.parameters;
    if (!numbers.empty() && numbers.front() >= '<') {
        parameters.marker = numbers.front();
        numbers.remove_prefix(1);
    }
    parameters.numbers = parse_numbers(numbers);
    execute_sequence(sequence.function, parameters);
    return true;
}

int Terminal::Parameters::number(size_t index, int otherwise) const {
    return index < numbers.size() && numbers[index] >= 0 ? numbers[index] : otherwise;
}

void Terminal::execute_control(char16_t character) {
    switch (character) {
    case BS:
        if (cx_ > 0) {
            --cx_;
        } else if (cy_ > 0 && cy_ != scroll_area_y0_) {
            --cy_;
            cx_ = w_ - 1;
        }
        break;
    case HT:
        tab(1);
        break;
    case LF:
    case VT:
    case FF:
        line_feed();
        break;
    case CR:
        cx_ = 0;
        break;
    }
}

void Terminal::print(char16_t character) {
    int columns = columns_of(character);
    for (auto left = cell(0, cy_); left != cell(cx_, cy_); ++left)
        columns += columns_of(char16_t(*left));
    if (columns > w_) {
        if (modes_.autowrap) {
            cx_ = 0;
            line_feed();
        } else {
            --cx_;
        }
    }
    if (modes_.insert)
        shift(cell(cx_, cy_), cell(w_, cy_), 1);
    const bool graphics = charsets_.designated[charsets_.selected] == GRAPHICS;
    if (!std::exchange(single_shift_, false) && graphics && character >= 0x60 && character <= 0x7F)
        character = GRAPHICS_OF_0X60[character - 0x60];
    *cell(cx_++, cy_) = attr_ | character;
}

void Terminal::execute_escape(const std::string &function) {
    if (function == "#8") {
        std::fill(screen_.begin(), screen_.end(), DEFAULT_ATTR | 'E');
        return;
    }
    if (function.size() == 2 && (function[0] == '(' || function[0] == ')')) {
        const size_t charset = std::string_view("AB012").find(function[1]);
        if (charset != std::string_view::npos)
            charsets_.designated[function[0] == ')'] = int(charset);
        return;
    }
    if (function.size() != 1)
        return;
    switch (function[0]) {
    case '7':
        saved_ = saved_state();
        break;
    case '8':
        restore(saved_);
        break;
    case 'D':
        line_feed();
        break;
    case 'E':
        cx_ = 0;
        line_feed();
        break;
    case 'H':
        set_tab_stop();
        break;
    case 'M':
        if (cy_ == scroll_area_y0_)
            shift_rows(cy_, 1);
        else
            move_up(1);
        break;
    case 'N':
    case 'O':
        single_shift_ = true;
        break;
    case 'P':
    case 'X':
    case ']':
    case '^':
    case '_':
        sequence_.state = Sequence::STRING;
        break;
    case 'Z':
        identify();
        break;
    case '[':
        sequence_.state = Sequence::CONTROL;
        break;
    case 'c':
        reset_hard();
        break;
    }
}

void Terminal::execute_sequence(const std::string &function, const Parameters &parameters) {
    if (function == "!p")
        reset_soft();
    if (function.size() != 1)
        return;
    const char marker = parameters.marker, name = function[0];
    if (marker && std::string_view("chln").find(name) == std::string_view::npos)
        return; // the other functions mean something else with a marker
    const int choice = parameters.number(0, 0);
    const int count = std::max(1, choice);
    const bool in_scroll_area = cy_ >= scroll_area_y0_ && cy_ < scroll_area_y1_;
    const auto cursor = cell(cx_, cy_), line_end = cell(w_, cy_);

    switch (name) {
    case '@':
        shift(cursor, line_end, parameters.number(0, 1));
        break;
    case 'A':
        move_up(count);
        break;
    case 'B':
    case 'e':
        move_down(count);
        break;
    case 'C':
    case 'a':
        set_column(cx_ + count);
        break;
    case 'D':
        set_column(cx_ - count);
        break;
    case 'E':
        move_down(count);
        cx_ = 0;
        break;
    case 'F':
        move_up(count);
        cx_ = 0;
        break;
    case 'G':
    case '`':
        set_column(count - 1);
        break;
    case 'H':
    case 'f':
        set_column(parameters.number(1, 1) - 1);
        cy_ = std::clamp(count - 1 + (modes_.origin ? scroll_area_y0_ : 0), 0, h_ - 1);
        break;
    case 'I':
        tab(count);
        break;
    case 'J':
        erase_around_cursor(choice, screen_.begin(), screen_.end());
        break;
    case 'K':
        erase_around_cursor(choice, cell(0, cy_), line_end);
        break;
    case 'L':
    case 'M':
        if (in_scroll_area)
            shift_rows(cy_, name == 'L' ? count : -count);
        break;
    case 'P':
        shift(cursor, line_end, -count);
        break;
    case 'S':
        shift_rows(scroll_area_y0_, -count);
        break;
    case 'T':
        shift_rows(scroll_area_y0_, count);
        break;
    case 'W':
        for (const int what : parameters.numbers) {
            if (what <= 0)
                set_tab_stop();
            else if (what == 2)
                clear_tab_stop();
            else if (what == 5)
                tab_stops_ = {0};
        }
        break;
    case 'X':
        erase(cursor, cursor + std::min(count, w_ - cx_));
        break;
    case 'Z':
        tab(1 - count);
        break;
    case 'b':
        if (const char16_t character = std::exchange(last_character_, 0); character >= ' ') {
            for (int i = 0; i < std::min(count, MAX_REPEATS); ++i)
                print(character);
        }
        break;
    case 'c':
        if (!marker && choice == 0)
            identify();
        else if (marker == '>' && choice == 0)
            answer_ = "\x1b[>0;184;0c";
        break;
    case 'd':
        cy_ = std::min(count, h_) - 1;
        break;
    case 'g':
        if (choice == 0)
            clear_tab_stop();
        else if (choice == 3)
            tab_stops_ = {0};
        break;
    case 'h':
    case 'l':
        for (const int mode : parameters.numbers)
            set_mode(marker, mode, name == 'h');
        break;
    case 'm':
        set_attributes(parameters.numbers);
        break;
    case 'n':
        report_status(marker, choice);
        break;
    case 'r': {
        const int top = std::clamp(count - 1, 0, h_ - 1);
        const int bottom = std::clamp(parameters.number(1, h_), 1, h_);
        if (bottom > top) {
            scroll_area_y0_ = top;
            scroll_area_y1_ = bottom;
            move_home();
        }
        break;
    }
    case 's':
        saved_position_ = {cx_, cy_};
        break;
    case 'u':
        if (saved_position_) {
            cx_ = std::min(saved_position_->column, w_);
            cy_ = saved_position_->row;
        }
        break;
    case 'x':
        if (parameters.number(0, -1) == 0)
            answer_ = "\x1b[2;1;1;112;112;1;0x";
        else if (choice == 1)
            answer_ = "\x1b[3;1;1;112;112;1;0x";
        break;
    }
}

void Terminal::set_mode(char marker, int mode, bool on) {
    if (!marker) {
        if (mode == 4)
            modes_.insert = on;
        else if (mode == 20)
            modes_.new_line = on;
    }
    if (marker != '?')
        return;
    switch (mode) {
    case 1:
        modes_.cursor_keys = on;
        break;
    case 3:
        if (modes_.column_switch)
            set_size(on ? 132 : 80, h_);
        break;
    case 5:
        modes_.inverse = on;
        break;
    case 6:
        modes_.origin = on;
        move_home();
        break;
    case 7:
        modes_.autowrap = on;
        break;
    case 25:
        modes_.cursor = on;
        break;
    case 40:
        modes_.column_switch = on;
        break;
    case 47:
        select_screen(on);
        break;
    case 67:
        modes_.backspace = on;
        break;
    }
}

void Terminal::set_attributes(const std::vector<int> &codes) {
    for (size_t i = 0; i < codes.size(); ++i) {
        const int code = codes[i];
        if (code <= 0)
            attr_ = DEFAULT_ATTR;
        else if (code == 4 || code == 24)
            attr_ = code == 4 ? attr_ | UNDERLINE : attr_ & ~UNDERLINE;
        else if (code == 7 || code == 27)
            attr_ = code == 7 ? attr_ | INVERSE : attr_ & ~INVERSE;
        else if (code == 8 || code == 28)
            attr_ = code == 8 ? attr_ | CONCEALED : attr_ & ~CONCEALED;
        else if (code >= 30 && code <= 37)
            attr_ = with_color(attr_, FOREGROUND, code - 30);
        else if (code == 39)
            attr_ = with_color(attr_, FOREGROUND, DEFAULT_FOREGROUND);
        else if (code >= 40 && code <= 47)
            attr_ = with_color(attr_, BACKGROUND, code - 40);
        else if (code == 49)
            attr_ = with_color(attr_, BACKGROUND, DEFAULT_BACKGROUND);
        else if ((code == 38 || code == 48) && i + 1 < codes.size())
            i += codes[i + 1] == 2 ? 4 : 2; // unsupported colour: skips its parameters
    }
}

void Terminal::report_status(char marker, int what) {
    const QByteArray start = marker == '?' ? "\x1b[?" : "\x1b[";
    if (what == 6 && (!marker || marker == '?')) {
        answer_ = start + QByteArray::number(cy_ + 1) + ';' + QByteArray::number(cursor_column() + 1) + 'R';
    } else if (!marker) {
        if (what == 5)
            answer_ = start + "0n";
        else if (what == 7)
            answer_ = "Quenlo Shell";
        else if (what == 8)
            answer_ = "0.1";
    } else if (marker == '?') {
        if (what == 15)
            answer_ = start + "13n";
        else if (what == 25)
            answer_ = start + "20n";
        else if (what == 26)
            answer_ = start + "27;1n";
        else if (what == 53)
            answer_ = start + "53n";
    }
}

// what: 0 from the cursor to the end, 1 from the beginning to the cursor, 2 everything. Includes the cursor's cell.
void Terminal::erase_around_cursor(int what, Cells::iterator begin, Cells::iterator end) {
    if (what == 0)
        erase(cell(cx_, cy_), end);
    else if (what == 1)
        erase(begin, cell(std::min(cx_ + 1, w_), cy_));
    else if (what == 2)
        erase(begin, end);
}

// Moves the cells to the right by count, or to the left if it is negative. Blank cells fill the gap.
void Terminal::shift(Cells::iterator from, Cells::iterator to, int count) {
    if (count < 0)
        erase(std::shift_left(from, to, -count), to);
    else
        erase(from, std::shift_right(from, to, count));
}

// Moves the rows from first_row to the end of the scroll area down by count, or up if it is negative.
void Terminal::shift_rows(int first_row, int count) {
    shift(cell(0, first_row), cell(0, scroll_area_y1_), count * w_);
}

void Terminal::line_feed() {
    if (modes_.new_line)
        cx_ = 0;
    if (cy_ == scroll_area_y1_ - 1)
        shift_rows(scroll_area_y0_, -1);
    else
        move_down(1);
}

// The cursor stops at the edge of the scroll area or, if it is outside, at the edge of the screen.
void Terminal::move_up(int count) {
    cy_ = std::max(cy_ - count, cy_ >= scroll_area_y0_ ? scroll_area_y0_ : 0);
}

void Terminal::move_down(int count) {
    cy_ = std::min(cy_ + count, (cy_ < scroll_area_y1_ ? scroll_area_y1_ : h_) - 1);
}

void Terminal::move_home() {
    cx_ = 0;
    cy_ = modes_.origin ? scroll_area_y0_ : 0;
}

void Terminal::set_column(int column) {
    cx_ = std::clamp(column, 0, w_ - 1);
}

// Moves the cursor by count tab stops, starting from the one at the cursor or left of it.
void Terminal::tab(int count) {
    if (count > 0 ? cx_ >= w_ : cx_ == 0)
        return;
    const auto stop = std::ranges::upper_bound(tab_stops_, cx_) - tab_stops_.begin() - 1 + count;
    if (stop < 0)
        cx_ = 0;
    else
        cx_ = stop < std::ssize(tab_stops_) ? tab_stops_[size_t(stop)] : w_ - 1;
}

void Terminal::set_tab_stop() {
    clear_tab_stop();
    tab_stops_.insert(std::ranges::lower_bound(tab_stops_, cursor_column()), cursor_column());
}

void Terminal::clear_tab_stop() {
    std::erase(tab_stops_, cursor_column());
}

Terminal::SavedState Terminal::saved_state() const {
    return {cx_, cy_, attr_, charsets_, modes_.autowrap, modes_.origin};
}

void Terminal::restore(const SavedState &state) {
    cx_ = std::min(state.cx, w_); // the screen may have become narrower
    cy_ = state.cy;
    attr_ = state.attr;
    charsets_ = state.charsets;
    modes_.autowrap = state.autowrap;
    modes_.origin = state.origin;
}

void Terminal::select_screen(bool alternate) {
    if (std::exchange(modes_.alternate_screen, alternate) == alternate)
        return;
    std::swap(screen_, screen2_);
    std::swap(saved_, saved2_);
}

Terminal::Dump Terminal::dump() const {
    Dump dump{cursor_column(), cy_, std::vector<std::vector<Run>>(size_t(h_))};
    for (int row = 0; row < h_; ++row) {
        std::vector<Run> &line = dump.lines[size_t(row)];
        int columns = 0;
        for (int column = 0; column < w_; ++column) {
            const Cell cell = screen_[size_t(row * w_ + column)];
            const QChar character = char16_t(cell);
            columns += columns_of(character);
            if (columns > w_)
                break;
            Run run{int(cell >> FOREGROUND & 0xF), int(cell >> BACKGROUND & 0xF), bool(cell & UNDERLINE), {}};
            if (bool(cell & INVERSE) != modes_.inverse)
                std::swap(run.foreground, run.background);
            if (cell & CONCEALED)
                run.foreground = CURSOR;
            if (modes_.cursor && row == dump.cursor_row && column == dump.cursor_column)
                run.background = CURSOR;
            if (line.empty() || !line.back().looks_like(run))
                line.push_back(run);
            line.back().text += character;
        }
    }
    return dump;
}

QString Terminal::pipe(const QString &keys) {
    QString output;
    for (const QChar key : keys) {
        if (std::exchange(in_key_code_, false))
            output += key_sequence(key.unicode(), modes_.cursor_keys);
        else if (key == '~')
            in_key_code_ = true;
        else if (key == '\x7F')
            output += modes_.backspace ? '\b' : '\x7F';
        else if (key == '\r' && modes_.new_line)
            output += "\r\n";
        else
            output += key;
    }
    return output;
}

} // namespace oxa
