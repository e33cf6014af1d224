#include "data_logger/windows/event_view.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDateTime>
#include <QLabel>
#include <QLocale>
#include <QPushButton>
#include <QScrollBar>
#include <QTextEdit>
#include <QVBoxLayout>

#include "data_logger/event_logger.h"
#include "data_logger/windows/gui_queue.h"
#include "widgets/controls.h"
#include "widgets/readable_color.h"

namespace {

using Line = std::pair<QString, bool>; // HTML, and whether it is a warning or worse

class GUILogger : public OutputLogger {
public:
    explicit GUILogger(GuiQueue<Line> queue) : OutputLogger("GUILogger", EventLogger::INFO), queue_(std::move(queue)) {}

    void write(EventLogger::Level level, const std::string &message) override {
        const QString time = QLocale::c().toString(QDateTime::currentDateTime(), "yyyy-MM-dd HH:mm:ss");
        const QString name = QString::fromStdString(EventLogger::level_name(level)).leftJustified(8);
        const QString text = QString::fromStdString(message).toHtmlEscaped();
        const QString line = QString("%1 - <b>%2</b> - %3").arg(time, name, text);
        if (level < EventLogger::WARNING)
            queue_.add({line, false});
        else
            queue_.add(
                {QString("<font color=\"%1\">%2</font>").arg(level == EventLogger::WARNING ? orange_ : red_, line),
                 true});
    }

private:
    GuiQueue<Line> queue_;
    const QString orange_ = readable_name("orange"), red_ = readable_name("red"); // needs the GUI thread's palette
};

} // namespace

EventView::EventView() : text_debug_(new QTextEdit), check_auto_scroll_(named(new QCheckBox("Auto Scroll"))) {
    text_debug_->setObjectName("text_debug");
    text_debug_->setReadOnly(true);
    text_debug_->setLineWrapMode(QTextEdit::NoWrap);
    text_debug_->document()->setMaximumBlockCount(1000);
    text_debug_->setUndoRedoEnabled(false);
    check_auto_scroll_->setChecked(true);

    auto logger = std::make_shared<GUILogger>(
        GuiQueue<Line>(this, [this](const std::vector<Line> &lines) { show_lines(lines); }));
    EventLogger::add_logger(logger);

    auto *combo_level = new QComboBox;
    combo_level->setObjectName("combo_debug_level");
    combo_level->setAccessibleName("Log Level");
    for (const auto level :
         {EventLogger::DEBUG, EventLogger::INFO, EventLogger::WARNING, EventLogger::ERROR, EventLogger::CRITICAL}) {
        const QString name = QString::fromStdString(EventLogger::level_name(level));
        combo_level->addItem(name.left(1) + name.mid(1).toLower(), level);
    }
    fill(combo_level, EventLogger::INFO);
    connect(combo_level, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [logger, combo_level] { logger->level = EventLogger::Level(combo_level->currentData().toInt()); });

    auto *button_clear = named(new QPushButton("Clear"));
    button_clear->setAutoDefault(false);
    connect(button_clear, &QPushButton::clicked, text_debug_, &QTextEdit::clear);

    auto *row = new QHBoxLayout;
    row->addWidget(new QLabel("Shows the latest 1000 debug messages"));
    row->addStretch();
    row->addWidget(check_auto_scroll_);
    row->addWidget(combo_level);
    row->addWidget(button_clear);
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(row);
    layout->addWidget(text_debug_);
}

void EventView::show_lines(const std::vector<Line> &lines) {
    bool has_warning = false;
    QScrollBar *bar = text_debug_->verticalScrollBar(), *horizontal_bar = text_debug_->horizontalScrollBar();
    const int position = bar->value(), horizontal_position = horizontal_bar->value();
    for (const auto &[html, is_warning] : lines) {
        text_debug_->append(html);
        has_warning |= is_warning;
    }
    // When shown, the view scrolls to its cursor, which must therefore not be at the end of a long line.
    QTextCursor cursor = text_debug_->textCursor();
    if (!cursor.hasSelection()) {
        cursor.movePosition(QTextCursor::End);
        cursor.movePosition(QTextCursor::StartOfBlock);
        text_debug_->setTextCursor(cursor);
    }
    horizontal_bar->setValue(horizontal_position);
    bar->setValue(check_auto_scroll_->isChecked() ? bar->maximum() : position);
    if (has_warning)
        emit warned();
}
