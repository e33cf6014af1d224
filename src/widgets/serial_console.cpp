#include "widgets/serial_console.h"

#include <algorithm>
#include <utility>

#include <QComboBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTextBlock>

#include "widgets/controls.h"
#include "widgets/hexedit_widget.h"

namespace {

// Limits the memory of a console that runs for days, even if the device sends no line breaks.
constexpr int KEPT_LINES = 100'000, KEPT_CHARACTERS = 10'000'000;
// The view lays out a whole line again for each insertion. To keep fast data from freezing the window, received text is
// gathered before it is shown, and overlong lines are broken.
constexpr int GATHER_TEXT_FOR_MS = 20;
constexpr int LONGEST_LINE = 10'000;

QFont fixed_width_font() {
    QFont font("Ubuntu Mono");
    font.setStyleHint(QFont::Monospace); // if that font isn't installed
    return font;
}

bool is_line_break(char character) {
    return character == '\n' || character == '\r';
}

QPlainTextEdit *make_text_view() {
    auto *view = new QPlainTextEdit;
    view->setObjectName("text_received");
    view->setReadOnly(true);
    view->setUndoRedoEnabled(false);
    view->setMaximumBlockCount(KEPT_LINES);
    view->setWordWrapMode(QTextOption::WrapAnywhere); // much faster than wrapping at words
    view->setFont(fixed_width_font());
    return view;
}

// Lowers the maximum line count for a moment: only lines dropped that way free their memory, removed text doesn't.
void drop_oldest_lines(QPlainTextEdit *view) {
    const QTextDocument *document = view->document();
    const int surplus = document->characterCount() - KEPT_CHARACTERS;
    if (surplus <= 0)
        return;
    view->setMaximumBlockCount(std::max(document->blockCount() - document->findBlock(surplus).blockNumber() - 1, 1));
    view->setMaximumBlockCount(KEPT_LINES);
}

QComboBox *make_input(const SerialConsole::Options &options) {
    auto *input = new QComboBox;
    input->setEditable(true);
    input->setCompleter(nullptr); // it would replace the input with a similar line from the history
    input->setInsertPolicy(options.takes_bytes ? QComboBox::NoInsert : QComboBox::InsertAtBottom);
    input->setMaxCount(options.history);
    input->lineEdit()->setMaxLength(options.input);
    input->addItem("");
    input->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    input->setMinimumContentsLength(20);
    return input;
}

// The item without data stands for the bytes that the user enters beside the combo box.
QComboBox *make_line_endings() {
    auto *endings = new QComboBox;
    endings->setObjectName("combo_line_ending");
    endings->setToolTip("Line Ending");
    endings->setAccessibleName("Line Ending");
    endings->addItem("", QByteArray());
    endings->addItem("\\n", QByteArray("\n"));
    endings->addItem("\\r", QByteArray("\r"));
    endings->addItem("\\r\\n", QByteArray("\r\n"));
    endings->addItem("\\n\\r", QByteArray("\n\r"));
    endings->addItem("\\0", QByteArray(1, '\0'));
    endings->addItem("Hex:");
    endings->setCurrentText("\\r\\n");
    return endings;
}

QLineEdit *make_ending_in_hex(int max_digits) {
    auto *ending = new QLineEdit;
    ending->setObjectName("edit_line_ending");
    ending->setAccessibleName("Line Ending in Hex");
    ending->setValidator(new HexValidator(-1, 2, ending));
    if (max_digits >= 0)
        ending->setMaxLength(max_digits);
    ending->setFixedWidth(ending->fontMetrics().horizontalAdvance("00 00 00 0"));
    ending->setEnabled(false);
    return ending;
}

void add_labelled(QBoxLayout *row, const QString &text, QWidget *control, int stretch = 0) {
    auto *label = new QLabel(text);
    label->setBuddy(named(control, text));
    row->addWidget(label);
    row->addWidget(control, stretch);
}

} // namespace

SerialConsole::SerialConsole(const Options &options, QWidget *parent)
    : QWidget(parent),
      options_(options),
      controls_(new QWidget),
      text_view_(make_text_view()),
      hex_view_(new QHexeditWidget(fixed_width_font())),
      input_(make_input(options)),
      line_ending_(make_line_endings()),
      ending_in_hex_(make_ending_in_hex(options.ending_digits)) {
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(text_view_, 1);
    layout->addWidget(hex_view_, 1);
    layout->addWidget(controls_);
    text_view_->setAccessibleName("Received Data");
    hex_view_->setAccessibleName("Received Data");
    hex_view_->hide();
    add_controls();

    // If the combo box fills its history itself, it has already added the line when enter() is called.
    connect(input_->lineEdit(), &QLineEdit::returnPressed, this, &SerialConsole::enter);
    connect(line_ending_, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [this] { ending_in_hex_->setEnabled(!line_ending_->currentData().isValid()); });
    text_timer_.setSingleShot(true);
    text_timer_.setInterval(GATHER_TEXT_FOR_MS);
    connect(&text_timer_, &QTimer::timeout, this, &SerialConsole::show_waiting_text);
}

void SerialConsole::add_controls() {
    const auto make_button = [this](const QString &text, void (SerialConsole::*clicked)()) {
        auto *button = named(new QPushButton(text));
        connect(button, &QPushButton::clicked, this, clicked);
        return button;
    };
    auto *row = new QHBoxLayout(controls_);
    row->setContentsMargins(0, 0, 0, 0);
    add_labelled(row, "Input:", input_, 1);
    row->addWidget(line_ending_);
    row->addWidget(ending_in_hex_);
    if (options_.takes_bytes)
        row->addWidget(make_button("Write Line", &SerialConsole::enter));
    row->addSpacing(20);

    auto *format = new QComboBox;
    format->addItems({"ASCII", options_.takes_bytes ? "Raw (Hex Bytes)" : "Hex"});
    add_labelled(row, options_.takes_bytes ? "Encoding:" : "Show text as:", format);
    if (!options_.takes_bytes)
        row->addWidget(make_button("Clear Text", &SerialConsole::clear));
    connect(format, qOverload<int>(&QComboBox::currentIndexChanged), this, [this](int index) {
        text_view_->setVisible(index == 0);
        hex_view_->setVisible(index == 1);
        if (options_.takes_bytes)
            write_bytes(index == 1);
    });
}

void SerialConsole::write_bytes(bool bytes) {
    input_->clear(); // including the history
    input_->setValidator(bytes ? &bytes_validator_ : nullptr);
    line_ending_->setHidden(bytes);
    ending_in_hex_->setHidden(bytes);
}

void SerialConsole::append(const QByteArray &received) {
    hex_view_->appendData(received);
    waiting_text_ += to_text(received);
    if (!text_timer_.isActive())
        text_timer_.start();
}

void SerialConsole::show_waiting_text() {
    text_view_->moveCursor(QTextCursor::End);
    if (text_view_->textCursor().positionInBlock() >= LONGEST_LINE)
        waiting_text_.prepend('\n');
    text_view_->insertPlainText(std::exchange(waiting_text_, {}));
    drop_oldest_lines(text_view_);
}

void SerialConsole::clear() {
    waiting_text_.clear();
    text_view_->clear();
    hex_view_->clear();
}

QString SerialConsole::to_text(QByteArray received) {
    // The two characters of a line break may arrive separately.
    if (!received.isEmpty() && is_line_break(received.at(0)) && is_line_break(last_received_) &&
        received.at(0) != last_received_)
        received.remove(0, 1);
    last_received_ = received.isEmpty() ? char(0) : received.at(received.size() - 1);

    received.replace("\n\r", "\n").replace("\r\n", "\n");
    for (char &character : received) {
        if (is_line_break(character))
            character = '\n';
        else if (character < 32 || character > 126)
            character = '.';
    }
    return QString::fromLatin1(received);
}

void SerialConsole::enter() {
    const QString input = input_->currentText();
    const QByteArray line = input_->validator() ? parse_hex(input) : input.toUtf8() + line_ending();
    if (!options_.takes_bytes) {
        input_->setCurrentIndex(0);
        input_->clearEditText(); // for a line that the full history didn't take, the index was 0 already
    }
    emit entered(input, line);
}

void SerialConsole::sent(const QString &input) {
    if (!options_.takes_bytes)
        return;
    const QString text = input_->currentText(); // the user may already be typing the next line
    if (input_->findText(input) < 0)
        input_->addItem(input);
    if (text == input)
        input_->setCurrentIndex(input_->findText(input));
    else if (text != input_->currentText()) // an empty combo box selects the first item that is added
        input_->setEditText(text);
}

void SerialConsole::put_back(const QString &input) {
    if (input_->currentText().isEmpty())
        input_->setEditText(input);
}

QByteArray SerialConsole::line_ending() const {
    const QVariant ending = line_ending_->currentData();
    return ending.isValid() ? ending.toByteArray() : parse_hex(ending_in_hex_->text());
}
