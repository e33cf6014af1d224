#pragma once

#include <algorithm>
#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include <QByteArray>
#include <QString>

namespace oxa {

// A VT100 terminal without a user interface. It turns the host's output into a screen, answers the host's requests, and
// translates keys into the characters that a terminal sends for them.
class Terminal {
public:
    // Adjacent characters with the same attributes.
    struct Run {
        int foreground, background; // 0 to 7 as in ANSI, or a Color
        bool underline;
        QString text;
        bool operator==(const Run &) const = default;
        bool looks_like(const Run &other) const {
            return foreground == other.foreground && background == other.background && underline == other.underline;
        }
    };
    enum Color { CURSOR = 12, DEFAULT_BACKGROUND = 14, DEFAULT_FOREGROUND = 15 };

    struct Dump {
        int cursor_column = 0, cursor_row = 0;
        std::vector<std::vector<Run>> lines;
        bool operator==(const Dump &) const = default;
    };

    Terminal(int w, int h);

    void write(std::string_view received); // UTF-8
    QByteArray read();                     // returns and clears the answer to the host's last request

    // Returns the characters to send for keys. In keys, "~" starts the code of a key without a character, such as "~A"
    // for the up arrow. "~~" is a tilde.
    QString pipe(const QString &keys);

    Dump dump() const;
    static int columns_of(QChar character) { return character.unicode() >= 0x2E80 ? 2 : 1; }

    bool set_size(int w, int h); // clears the screen; returns false for an unsupported size

private:
    using Cell = std::uint32_t; // a character in the lower 16 bits, its attributes above
    using Cells = std::vector<Cell>;

    struct Charsets {
        std::array<int, 2> designated{}; // G0 and G1
        size_t selected = 0;
    };
    struct Modes {
        bool insert = false, new_line = false;
        bool cursor_keys = false, column_switch = false, inverse = false, origin = false, autowrap = true;
        bool cursor = true, alternate_screen = false, backspace = false;
    };
    struct SavedState {
        int cx = 0, cy = 0;
        Cell attr = 0;
        Charsets charsets;
        bool autowrap = true, origin = false;
    };
    struct Position {
        int column, row;
    };
    struct Parameters {
        char marker = 0;          // "?" or the like, for private sequences
        std::vector<int> numbers; // negative if omitted
        int number(size_t index, int otherwise) const;
    };
    struct Sequence { // the part received so far
        enum { NONE, ESCAPE, CONTROL, STRING } state = NONE;
        int length = 0;
        std::string parameters, function;
    };
    struct Utf8 {
        int expected = 0, received = 0; // bytes after the first
        std::uint32_t character = 0;
    };

    void reset_hard();
    void reset_soft();
    void reset_screen();

    void decode(std::uint8_t byte);
    void take(char16_t character);
    bool parse(char16_t character);
    void execute_control(char16_t character);
    void print(char16_t character);
    void execute_escape(const std::string &function);
    void execute_sequence(const std::string &function, const Parameters &parameters);
    void set_mode(char marker, int mode, bool on);
    void set_attributes(const std::vector<int> &codes);
    void report_status(char marker, int what);
    void identify() { answer_ = "\x1b[?1;2c"; }

    Cells::iterator cell(int column, int row) { return screen_.begin() + row * w_ + column; }
    Cell blank() const { return attr_ | ' '; }
    void erase(Cells::iterator from, Cells::iterator to) { std::fill(from, to, blank()); }
    void erase_around_cursor(int what, Cells::iterator begin, Cells::iterator end);
    void shift(Cells::iterator from, Cells::iterator to, int count);
    void shift_rows(int first_row, int count);

    void line_feed();
    void move_up(int count);
    void move_down(int count);
    void move_home();
    void set_column(int column);
    int cursor_column() const { return std::min(cx_, w_ - 1); }
    void tab(int count);
    void set_tab_stop();
    void clear_tab_stop();
    SavedState saved_state() const;
    void restore(const SavedState &state);
    void select_screen(bool alternate);

    int w_ = 0, h_ = 0;
    Cells screen_, screen2_;                      // the visible one and the other
    int cx_ = 0, cy_ = 0;                         // cx_ == w_: the next character starts a new line
    int scroll_area_y0_ = 0, scroll_area_y1_ = 0; // the first row, and the one after the last
    std::vector<int> tab_stops_;                  // sorted
    Cell attr_ = 0;
    Modes modes_;
    Charsets charsets_;
    bool single_shift_ = false;
    SavedState saved_, saved2_; // one for each screen
    std::optional<Position> saved_position_;
    Utf8 utf8_;
    Sequence sequence_;
    char16_t last_character_ = 0;
    QByteArray answer_;
    bool in_key_code_ = false;
};

} // namespace oxa
