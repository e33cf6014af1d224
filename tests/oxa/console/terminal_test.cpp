#include "oxa/console/terminal.h"

#include <random>

#include <gtest/gtest.h>

#include <QStringList>

#include "tests/support/print_qt.h"

using oxa::Terminal;

namespace {

// Returns the rows joined by "|", without trailing spaces and trailing empty rows.
std::string text_of(const Terminal &terminal) {
    const Terminal::Dump dump = terminal.dump();
    QStringList rows;
    for (const auto &line : dump.lines) {
        QString row = "|";
        for (const Terminal::Run &run : line)
            row += run.text;
        while (row.endsWith(' '))
            row.chop(1);
        rows += row.mid(1);
    }
    while (!rows.isEmpty() && rows.last().isEmpty())
        rows.removeLast();
    return rows.join('|').toStdString();
}

std::string show(std::string_view output) {
    Terminal terminal(10, 5);
    terminal.write(output);
    return text_of(terminal);
}

std::string answer_to(std::string_view output) {
    Terminal terminal(80, 24);
    terminal.write(output);
    return terminal.read().toStdString();
}

// Returns the runs of the first row that aren't blank: foreground, background, "_" if underlined or else ":", and text.
std::string colors_of(std::string_view output) {
    Terminal terminal(10, 2);
    terminal.write("\x1b[?25l"); // hides the cursor
    terminal.write(output);
    const Terminal::Dump dump = terminal.dump();
    QString text;
    for (const Terminal::Run &run : dump.lines.front()) {
        if (!run.text.trimmed().isEmpty())
            text += QString("%1,%2%3%4 ")
                        .arg(run.foreground)
                        .arg(run.background)
                        .arg(run.underline ? "_" : ":", run.text.trimmed());
    }
    return text.trimmed().toStdString();
}

const std::string FIVE_ROWS = "1\r\n2\r\n3\r\n4\r\n5";

} // namespace

TEST(Terminal, WrapsLinesAndScrolls) {
    EXPECT_EQ(show("0123456789"), "0123456789");
    EXPECT_EQ(show("0123456789\rx"), "x123456789"); // the line wraps only at the next character
    EXPECT_EQ(show("0123456789ab"), "0123456789|ab");
    EXPECT_EQ(show("\x1b[?7l0123456789ab"), "012345678b");
    EXPECT_EQ(show("one\ntwo\r\nthree"), "one|   two|three");
    EXPECT_EQ(show("\x1b[20hone\ntwo"), "one|two");
    EXPECT_EQ(show(FIVE_ROWS + "\r\n6"), "2|3|4|5|6");
    EXPECT_EQ(show("ab\r\n\bc"), "ab       c"); // back to the end of the row above
    EXPECT_EQ(show("\bab"), "ab");
    EXPECT_EQ(show("a\tb\tc"), "a       bc"); // the last column is the last stop
}

TEST(Terminal, ReadsUtf8) {
    EXPECT_EQ(show("äöü€"), "äöü€");
    Terminal terminal(10, 5);
    for (const char byte : std::string("€")) // byte by byte, as from the port
        terminal.write({&byte, 1});
    EXPECT_EQ(text_of(terminal), "€");
    EXPECT_EQ(show("a\U0001F600b"), "ab"); // a code point too large for a cell
    EXPECT_EQ(show("\xC3"
                   "Ab"),
              "??b");
    EXPECT_EQ(show("\xE2\x82"
                   "Ab"),
              "???b");
    EXPECT_EQ(show("\x80\xFF"), "??");
    EXPECT_EQ(show("漢漢漢漢漢漢"), "漢漢漢漢漢|漢"); // two columns each
}

TEST(Terminal, MovesTheCursorWithinTheScreen) {
    EXPECT_EQ(show("\x1b[2;3Hx"), "|  x");
    EXPECT_EQ(show("\x1b[2;3H\x1b[AU\x1b[BD\x1b[5DL\x1b[CR"), "  U|L RD");
    EXPECT_EQ(show("\x1b[99;99H!\x1b[H\x1b[99A\x1b[99Dx"), "x||||         !");
    EXPECT_EQ(show("abc\x1b[Ed\x1b[Fe\x1b[5Gf\x1b[4df"), "ebc f|d||     f");
    EXPECT_EQ(show("ab\x1b[s\x1b[3;3Hc\x1b[ud"), "abd||  c");
    EXPECT_EQ(show("ab\x1b[ud"), "abd"); // nothing was saved
    EXPECT_EQ(show("ab\x1b"
                   "7\x1b[3;3Hc\x1b"
                   "8d"),
              "abd||  c");
    EXPECT_EQ(show("ab\x1b[2\rCx"), "abx"); // control characters work inside a sequence
    EXPECT_EQ(show("\t\x1b[Zx\x1b[99Zy"), "y       x");
    EXPECT_EQ(show("\x1b[3g\x1b[4G\x1bH\r\tx\x1b[5W\r\ty"), "   x     y");
}

TEST(Terminal, InsertsDeletesAndErases) {
    EXPECT_EQ(show("abcdef\x1b[3G\x1b[2@"), "ab  cdef");
    EXPECT_EQ(show("abcdef\x1b[3G\x1b[0@"), "abcdef");
    EXPECT_EQ(show("abcdef\x1b[3G\x1b[2P"), "abef");
    EXPECT_EQ(show("abcdef\x1b[3G\x1b[2X"), "ab  ef");
    EXPECT_EQ(show("abc\r\x1b[4hxy\x1b[4lz"), "xyzbc");
    EXPECT_EQ(show("abcdef\x1b[3G\x1b[K"), "ab");
    EXPECT_EQ(show("abcdef\x1b[3G\x1b[1K"), "   def");
    EXPECT_EQ(show("abcdef\x1b[3G\x1b[2K"), "");
    EXPECT_EQ(show(FIVE_ROWS + "\x1b[3;1H\x1b[J"), "1|2");
    EXPECT_EQ(show(FIVE_ROWS + "\x1b[3;1H\x1b[1J"), "|||4|5");
    EXPECT_EQ(show(FIVE_ROWS + "\x1b[2J"), "");
    EXPECT_EQ(show("ab\x1b[3b"), "abbbb");
    EXPECT_EQ(show("ab\n\x1b[3bc"), "ab|  c");
}

TEST(Terminal, ScrollsARegionOfTheScreen) {
    const std::string region = FIVE_ROWS + "\x1b[2;4r";
    EXPECT_EQ(show(region + "\x1b[4;1H\n\n"), "1|4|||5");
    EXPECT_EQ(show(region + "\x1b[2;1H\x1bM"), "1||2|3|5");
    EXPECT_EQ(show(region + "\x1b[3;1H\x1b[L"), "1|2||3|5");
    EXPECT_EQ(show(region + "\x1b[2;1H\x1b[2M"), "1|4|||5");
    EXPECT_EQ(show(region + "\x1b[1;1H\x1b[L\x1b[M"), "1|2|3|4|5"); // the cursor is outside the region
    EXPECT_EQ(show(region + "\x1b[S"), "1|3|4||5");
    EXPECT_EQ(show(region + "\x1b[99T"), "1||||5");
    EXPECT_EQ(show(region + "\x1b[5;1H\nx\x1b[Ay"), "1|2|3|4y|x"); // below the region, nothing scrolls
    EXPECT_EQ(show(region + "\x1b[?6hx\x1b[2;1Hy"), "1|x|y|4|5");
    EXPECT_EQ(show(region + "\x1b[4;4r\n"), "1|2|3|4|5");
}

TEST(Terminal, HasTwoScreensWithTheirOwnCursors) {
    Terminal terminal(10, 5);
    terminal.write("shell$\x1b"
                   "7\x1b[?47h\x1b[2J\x1b[Heditor\x1b"
                   "7");
    EXPECT_EQ(text_of(terminal), "editor");
    terminal.write("\x1b[?47l\x1b[3;3H\x1b"
                   "8!");
    EXPECT_EQ(text_of(terminal), "shell$!");
    terminal.write("\x1b[?47h\x1b[!p"); // a reset also leaves the editor's screen
    EXPECT_EQ(text_of(terminal), "shell$!");
    terminal.write("\x1b"
                   "c");
    EXPECT_EQ(text_of(terminal), "");
}

TEST(Terminal, DrawsLinesAndColors) {
    EXPECT_EQ(show("\x1b(0q\x1bNqx\x1b(Bq"), "—q|q");
    EXPECT_EQ(show("\x1b)0q\x0Eq\x0Fq"), "q—q");
    EXPECT_EQ(colors_of("a\x1b[31;44mb\x1b[0;4mc\x1b[md"), "15,14:a 1,4:b 15,14_c 15,14:d");
    EXPECT_EQ(colors_of("\x1b[7ma\x1b[27mb\x1b[8mc"), "14,15:a 15,14:b 12,14:c");
    EXPECT_EQ(colors_of("\x1b[?5ha\x1b[7mb"), "14,15:a 15,14:b");
    EXPECT_EQ(colors_of("\x1b[1;91ma\x1b[38;5;4mb\x1b[48;2;7;7;31mc\x1b[32md"), "15,14:abc 2,14:d"); // unknown colours
    Terminal terminal(10, 2);
    terminal.write("ab\x1b[?5h\b");
    EXPECT_EQ(terminal.dump().lines[0][1], (Terminal::Run{14, Terminal::CURSOR, false, "b"}));
}

TEST(Terminal, AnswersTheHost) {
    EXPECT_EQ(answer_to("\x1b[3;5H\x1b[6n"), "\x1b[3;5R");
    EXPECT_EQ(answer_to("\x1b[999;999H\x1b[?6n"), "\x1b[?24;80R"); // how a shell asks for the size
    EXPECT_EQ(answer_to("\x1b[5n"), "\x1b[0n");
    EXPECT_EQ(answer_to("\x1b[c"), "\x1b[?1;2c");
    EXPECT_EQ(answer_to("\x1bZ"), "\x1b[?1;2c");
    EXPECT_EQ(answer_to("\x1b[>c"), "\x1b[>0;184;0c");
    EXPECT_EQ(answer_to("\x1b[x"), "");
    EXPECT_EQ(answer_to("\x1b[1x"), "\x1b[3;1;1;112;112;1;0x");
    EXPECT_EQ(answer_to("\x1b[c\x1b[5n"), "\x1b[0n"); // only the latest answer is kept
}

TEST(Terminal, IgnoresUnknownSequences) {
    EXPECT_EQ(show("a\x1b]0;title\x07"
                   "b"),
              "ab");
    EXPECT_EQ(show("a\x1bPdata\x1b\\b"), "ab");
    EXPECT_EQ(show("a\x1b[12\x18"
                   "b"),
              "ab");
    EXPECT_EQ(show("a\x1b[?2004h\x1b[>4;2m\x1b[1;2yb"), "ab");
    EXPECT_EQ(show("a\x1b[1111111111111111111111111111111123"), "a23"); // too long, so the sequence ends before the 2
}

// Random output must never leave the grid, wherever the cursor is.
TEST(Terminal, StaysWithinItsGrid) {
    const std::string finals = "@ABCDEFGHIJKLMPSTWXZ`abcdefghilmnrsux";
    const std::vector<std::string> pieces = {"x",        "漢",       "\n",        "\r",        "\b",
                                             "\t",       "\x1bM",    "\x1b\x37",  "\x1b\x38",  "\x1b[?40h",
                                             "\x1b[?3h", "\x1b[?3l", "\x1b[?47h", "\x1b[?47l", "\x1b[?6h",
                                             "\x1b[?7l", "\x1b[4h",  "\x1b#8",    "\x1bH",     "\x1b[!p"};
    const std::vector<std::string> numbers = {"", "0", "1", "2", "79", "80", "81", "132", "99999999999"};
    std::minstd_rand random(1);
    const auto pick = [&](const auto &list) { return list[random() % list.size()]; };
    Terminal terminal(80, 24);
    for (int i = 0; i < 200'000; ++i) {
        terminal.write(random() % 2 ? pick(pieces) : "\x1b[" + pick(numbers) + ";" + pick(numbers) + pick(finals));
        if (i % 100 == 0) {
            const Terminal::Dump dump = terminal.dump();
            ASSERT_EQ(dump.lines.size(), 24);
            ASSERT_TRUE(dump.cursor_row >= 0 && dump.cursor_row < 24 && dump.cursor_column >= 0);
        }
    }
    terminal.write("\x1b"
                   "c\x1b[?40h\x1b[?3lend");
    EXPECT_EQ(text_of(terminal), "end");
}

TEST(Terminal, SendsKeys) {
    Terminal terminal(80, 24);
    EXPECT_EQ(terminal.pipe("ls\r~~ü\x7F"), "ls\r~ü\x7F");
    EXPECT_EQ(terminal.pipe("~A~F~1~4~a~d~e~l~?"), "\x1b[A\x1b[F\x1b[5~\x1b[3~\x1bOP\x1bOS\x1b[15~\x1b[24~");
    terminal.write("\x1b[?1;67h\x1b[20h");
    EXPECT_EQ(terminal.pipe("~"), "");
    EXPECT_EQ(terminal.pipe("A~H\x7F\r"), "\x1bOA\x1bOH\b\r\n");
}

TEST(Terminal, RefusesUnsupportedSizes) {
    Terminal terminal(80, 24);
    terminal.write("text");
    EXPECT_FALSE(terminal.set_size(1, 24));
    EXPECT_FALSE(terminal.set_size(80, 257));
    EXPECT_EQ(text_of(terminal), "text");
    EXPECT_TRUE(terminal.set_size(256, 2));
    EXPECT_EQ(text_of(terminal), "");
}
