#include "oxa/programs/panes/log_view.h"

#include <algorithm>

#include <QDir>
#include <QGridLayout>
#include <QHBoxLayout>
#include <QLabel>
#include <QTimer>

#include "core/job.h"
#include "core/resources.h"
#include "core/utf8.h"
#include "oxa/board/file.h"
#include "oxa/programs/output_log.h"
#include "oxa/programs/page_form.h"
#include "oxa/programs/panes/logs_info.h"
#include "oxa/programs/program_texts.h"
#include "plugin_system/parts/save_text.h"
#include "widgets/controls.h"

namespace oxa {

constexpr int PROGRESS_STEPS = 1000;
constexpr int PIECE = 1 << 16;        // characters added to the view at once
constexpr int LONGEST_LINE = 1 << 12; // characters; for breaking lines that are longer than PIECE

// The beginning of a continuous log may have been blanked to save space.
static QString without_leading_space(const QString &text) {
    return text.mid(int(std::ranges::find_if_not(text, [](QChar c) { return c.isSpace(); }) - text.begin()));
}

ProgramInfoLogsView::ProgramInfoLogsView(QWidget *parent, const Session &session, const QString &path)
    : QDialog(parent),
      name_(path.section('/', -1)),
      progress_(new QProgressBar),
      text_(make_output_log()),
      save_(new QPushButton("Save")),
      save_path_(QDir::toNativeSeparators(get_home_path() + '/' + name_)) {
    setWindowTitle("View Log");
    setAttribute(Qt::WA_DeleteOnClose);
    resize(800, 600);
    const auto name = parse_log_name(name_);
    is_continuous_ = name && !name->started;
    const QString when = is_continuous_ ? "Continuous" : timestamp_to_date_at_time(name ? *name->started : 0);
    progress_->setObjectName("progress_download");
    progress_->setRange(0, 0);
    text_->setObjectName("edit_content");
    QFont font("monospace");
    font.setStyleHint(QFont::TypeWriter); // if there is no font of that name
    text_->setFont(font);
    save_->setObjectName("button_save");
    save_->setAutoDefault(false);
    save_->setEnabled(false);
    auto *close = named(new QPushButton("Close"));

    auto *grid = new QGridLayout(this);
    grid->addWidget(download_ = named(new QLabel("Download:"), "Download"), 0, 0);
    grid->addWidget(progress_, 0, 1);
    const auto make_label = [](const QString &text, const char *name) {
        auto *label = new QLabel(text);
        label->setObjectName(name);
        return label;
    };
    grid->addWidget(make_label("Date / Time:", "label"), 1, 0);
    auto *date_time = named(new QLabel(QString("%1 (%2)").arg(when, name ? name->stream : name_)), "Date Time");
    date_time->setTextFormat(Qt::PlainText);
    grid->addWidget(date_time, 1, 1);
    grid->addWidget(make_label("Content:", "label_4"), 2, 0, Qt::AlignTop);
    grid->addWidget(text_, 2, 1);
    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(save_);
    buttons->addWidget(close);
    grid->addLayout(buttons, 3, 0, 1, 2);
    connect(save_, &QPushButton::clicked, this, &ProgramInfoLogsView::save);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    download(session, path);
}

ProgramInfoLogsView::~ProgramInfoLogsView() {
    job_.request_stop();
}

void ProgramInfoLogsView::download(const Session &session, const QString &path) {
    const auto show_progress = in_gui_thread(this, [this](qint64 done, qint64 length) {
        progress_->setRange(0, PROGRESS_STEPS);
        progress_->setValue(int(double(done) / double(length) * PROGRESS_STEPS));
    });
    struct Log {
        QByteArray content;
        std::optional<QString> text; // nullopt if it isn't UTF-8
    };
    job_ = run_job(
        this,
        [=, is_continuous = is_continuous_] {
            std::optional<File> file;
            try {
                file = File::open(session, path);
            } catch (const std::exception &) {
                throw std::runtime_error("Could not open log file");
            }
            const qint64 length = file->info().length;
            Log log;
            log.content = file->read(length, [&](qint64 done) { show_progress(done, length); });
            log.text = decode_growing_utf8(log.content);
            if (log.text && is_continuous)
                log.text = without_leading_space(*log.text);
            return log;
        },
        [this](const Log &log) {
            if (!log.text)
                return show_failure("Log file is not UTF-8 encoded");
            show_all({download_, progress_}, false);
            content_ = log.content;
            save_->setEnabled(true);
            show_text(*log.text);
        },
        [this](const Failure &failure) { show_failure(failure.text()); });
}

// Adds a long text in pieces of whole lines, so that the window stays responsive. Breaks lines that are longer than a
// piece, since the view would need seconds to draw them.
void ProgramInfoLogsView::show_text(const QString &text, int start) {
    QString piece = text.mid(start, PIECE);
    const int lines = piece.lastIndexOf('\n') + 1;
    if (start + PIECE < text.size())
        piece.truncate(lines > 0 ? lines : LONGEST_LINE);
    const int next = start + piece.size();
    if (next < text.size() && lines == 0)
        piece += '\n';
    if (start == 0) {
        text_->setPlainText(piece);
    } else {
        QTextCursor end(text_->document());
        end.movePosition(QTextCursor::End);
        end.insertText(piece);
    }
    if (next < text.size())
        QTimer::singleShot(0, this, [=, this] { show_text(text, next); });
}

void ProgramInfoLogsView::show_failure(const QString &text) {
    show_all({download_, progress_}, false);
    text_->appendHtml("<b>Error: " + text.toHtmlEscaped() + "</b>");
}

void ProgramInfoLogsView::save() {
    save_text(
        this, {"Save Log", save_path_, "Log(*.log)"}, [log = content_] { return log; },
        [this](const QString &path) {
            save_path_ = path;
            save_->setEnabled(false);
        },
        [this] { save_->setEnabled(true); });
}

} // namespace oxa
