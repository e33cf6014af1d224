#include "flashing/firmware_download.h"

#include <filesystem>

#include <QFile>

#include "core/download.h"
#include "core/resources.h"

namespace {

constexpr std::chrono::seconds TIMEOUT{10};
const QString TITLE = "Updates / Flashing";

// The two sorts of modules take different files. Whoever asks for the wrong one is told so.
void explain_missing_file(const QUrl &url) {
    const bool is_archive = url.path().endsWith(".zbin");
    const QString path = url.path();
    QUrl other_kind = url;
    other_kind.setPath(is_archive ? path.chopped(5) + ".bin" : path.chopped(4) + ".zbin");
    try {
        urlopen(other_kind, TIMEOUT);
    } catch (const std::exception &) {
        return;
    }
    throw TaskFailure(TITLE, is_archive ? "Cannot flash Classic plugin onto Co-Processor Quorblet"
                                        : "Cannot flash Co-Processor firmware onto Classic Quorblet");
}

[[noreturn]] void fail(const QString &name, const QString &error) {
    throw TaskFailure(TITLE,
                      QString("Failed to download %1.<br/><br/>Please report this error to "
                              "<a href=\"mailto:%2\">%2</a>:<br/><br/>%3")
                          .arg(name.toHtmlEscaped(), get_address("Support").toHtmlEscaped(), error.toHtmlEscaped()),
                      Qt::RichText);
}

// Shows the connection and then the download of what get fetches.
template <class Get> auto download(FlashTask &task, const QUrl &url, const QString &name, Get get) {
    task.reset("Connecting to " + url.host(), 0);
    bool begun = false;
    const DownloadProgress progress = [&](qint64 received, qint64 total) {
        if (!std::exchange(begun, true))
            task.reset("Downloading " + name, total < 0 ? 0 : int(total));
        task.update(int(received));
        return true;
    };
    try {
        return get(progress);
    } catch (const HttpError &error) {
        if (error.status == 404 && (url.path().endsWith(".bin") || url.path().endsWith(".zbin")))
            explain_missing_file(url);
        fail(name, error.what());
    } catch (const std::exception &error) {
        fail(name, error.what());
    }
}

} // namespace

QByteArray download_file(FlashTask &task, const QString &path, const QString &name) {
    const QUrl url(get_address("DownloadServer") + '/' + path);
    return download(task, url, name, [&](const DownloadProgress &progress) { return urlopen(url, TIMEOUT, progress); });
}

void download_to_file(FlashTask &task, const QUrl &url, const QString &name, const QString &file) {
    struct PartFile : QFile {
        using QFile::QFile;
        ~PartFile() override { remove(); } // what is left of a download that came to nothing
    };
    download(task, url, name, [&](const DownloadProgress &progress) {
        PartFile part(file + ".part");
        if (!part.open(QIODevice::WriteOnly | QIODevice::Truncate))
            throw std::runtime_error(part.errorString().toStdString());
        urlopen(url, TIMEOUT, progress, part);
        if (!part.flush())
            throw std::runtime_error(part.errorString().toStdString());
        part.close();
        std::filesystem::rename(part.fileName().toStdU16String(), file.toStdU16String()); // replaces an older one
    });
}
