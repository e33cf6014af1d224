#include "oxa/status/system_logs.h"

#include <QComboBox>
#include <QDir>
#include <QFontDatabase>
#include <QLabel>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QRegularExpression>
#include <QStackedWidget>
#include <QVBoxLayout>

#include "core/job.h"
#include "core/resources.h"
#include "core/utf8.h"
#include "oxa/board/file.h"
#include "plugin_system/messages.h"
#include "plugin_system/parts/save_text.h"

namespace oxa {

constexpr qint64 MAX_LENGTH = 10 << 20; // in bytes; only the end of a longer log is downloaded

class SystemLog final : public QPlainTextEdit {
public:
    SystemLog(const QString &name, const QString &path)
        : name(name), path(path), file_name(QDir::toNativeSeparators(get_home_path() + '/' + name)) {
        setReadOnly(true);
        setUndoRedoEnabled(false);
        setLineWrapMode(NoWrap);
        setPlainText(QString("Click \"Refresh\" to download %1.").arg(name));
    }

    void reset() {
        content.reset();
        clear();
        setFont({});
    }

    void show_content(const QString &text) {
        content = text;
        setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
        setPlainText(text);
    }

    void show_error(const QString &text) { appendHtml("<b>Error: " + text.toHtmlEscaped() + "</b>"); }

    const QString name, path;
    QString file_name;                   // proposed path for saving
    std::optional<QString> content = ""; // nullopt during a download, and after a failed one
};

static QString to_text(QByteArray log, bool truncated) {
    if (truncated) { // the cut may be within a character, of which up to three bytes remain
        int rest = 0;
        while (rest < std::min(3, log.size()) && (log[rest] & 0xC0) == 0x80)
            ++rest;
        log.remove(0, rest);
    }
    std::optional<QString> text = decode_growing_utf8(log);
    if (!text)
        throw std::runtime_error("Log file is not UTF-8 encoded");
    // After a power failure, the file system may have filled a block with zeros.
    static const QRegularExpression ZEROS("\n?\\x{0}+\n?");
    if (text->contains(QChar(0)))
        text->replace(ZEROS, "\n[REBOOT]\n");
    return truncated ? "[TRUNCATED]\n" + *text : *text;
}

OXATabImportExportSystemLogs::OXATabImportExportSystemLogs(const BoardContext &board)
    : OXATab(board),
      combo_log_(new QComboBox),
      logs_(new QStackedWidget),
      label_download_(new QLabel),
      progress_download_(new QProgressBar),
      button_cancel_(new QPushButton("Cancel")),
      button_refresh_(new QPushButton("Refresh")) {
    combo_log_->setObjectName("combo_log");
    combo_log_->setAccessibleName("Log");
    logs_->setObjectName("stacked_container");
    label_download_->setObjectName("label_download");
    label_download_->setTextFormat(Qt::PlainText);
    label_download_->setWordWrap(true);
    progress_download_->setObjectName("progress_download");
    progress_download_->setAlignment(Qt::AlignCenter);
    button_cancel_->setObjectName("button_cancel");
    button_refresh_->setObjectName("button_refresh");
    auto *save = new QPushButton("Save");
    save->setObjectName("button_save");

    auto *download = new QHBoxLayout;
    download->addWidget(progress_download_, 1);
    download->addWidget(button_cancel_);
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(button_refresh_, 1);
    buttons->addWidget(save, 1);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(combo_log_);
    layout->addWidget(label_download_);
    layout->addLayout(download);
    layout->addWidget(logs_, 1);
    layout->addLayout(buttons);
    show_download(false);

    connect(combo_log_, qOverload<int>(&QComboBox::currentIndexChanged), logs_, &QStackedWidget::setCurrentIndex);
    connect(button_refresh_, &QPushButton::clicked, this, &OXATabImportExportSystemLogs::refresh_log);
    connect(button_cancel_, &QPushButton::clicked, this, &OXATabImportExportSystemLogs::cancel_download);
    connect(save, &QPushButton::clicked, this, &OXATabImportExportSystemLogs::save_log);

    for (const QString name : {"quorbd.log", "oxaapid.log", "messages", "syslog", "kern.log", "daemon.log"})
        add_log(name, "/var/log/" + name);
}

void OXATabImportExportSystemLogs::add_log(const QString &name, const QString &path) {
    logs_->addWidget(new SystemLog(name, path));
    combo_log_->addItem(name);
}

SystemLog *OXATabImportExportSystemLogs::current_log() const {
    return static_cast<SystemLog *>(logs_->currentWidget());
}

void OXATabImportExportSystemLogs::tab_on_focus() {
    if (combo_log_->findText("openhab.log") >= 0)
        return;
    const bool is_new = board.image_version.number >= std::pair(1, 10);
    add_log("openhab.log", is_new ? "/var/log/openhab2/openhab.log" : "/var/log/openhab/openhab.log");
    add_log("Xorg.0.log", is_new ? "/home/qn/.local/share/xorg/Xorg.0.log" : "/var/log/Xorg.0.log");
}

void OXATabImportExportSystemLogs::refresh_log() {
    SystemLog *log = current_log();
    log->reset();
    label_download_->setText("Downloading " + log->path);
    progress_download_->setRange(0, 0);
    show_download(true);

    const auto show_length = in_gui_thread(this, [this](qint64 length) {
        progress_download_->setRange(0, int(length));
        progress_download_->setValue(0);
    });
    const auto show_progress = in_gui_thread(this, [this](qint64 done) { progress_download_->setValue(int(done)); });
    download_ = run_job(
        this,
        [session = board.session, path = log->path, show_length, show_progress] {
            const File file = File::open(session, path);
            const qint64 length = file.info().length;
            const qint64 start = length > MAX_LENGTH ? file.seek(length - MAX_LENGTH) : 0;
            show_length(length - start);
            return to_text(file.read(length - start, show_progress), start > 0);
        },
        [this, log](const QString &text) {
            show_download(false);
            log->show_content(text);
        },
        [this, log](const Failure &failure) {
            show_download(false);
            log->show_error(failure.text());
        });
}

void OXATabImportExportSystemLogs::cancel_download() {
    download_.request_stop();
    show_download(false);
}

void OXATabImportExportSystemLogs::show_download(bool running) {
    for (QWidget *part : std::initializer_list<QWidget *>{label_download_, progress_download_, button_cancel_})
        part->setVisible(running);
    button_refresh_->setEnabled(!running);
}

void OXATabImportExportSystemLogs::save_log() {
    SystemLog *log = current_log();
    if (!log->content)
        return show_information("Save System Log", log->name + " has not been downloaded.");
    save_text(
        log, {"Save System Log", log->file_name}, [text = *log->content] { return text.toUtf8(); },
        [log](const QString &path) { log->file_name = path; }, Ignore{});
}

} // namespace oxa
