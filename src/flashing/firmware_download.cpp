#include "flashing/firmware_download.h"

#include <filesystem>

#include <QFile>

#include "core/download.h"
#include "core/resources.h"

namespace {

constexpr std::chrono::seconds TIMEOUT{10};
constexpr std::chrono::minutes LONGEST_DOWNLOAD{10}; // for firmware, since some updates can't be cancelled
const QString TITLE = "Updates / Flashing";

// Classic and Co-Processor modules take different files. If only the other one exists, throws an error that says so.
void explain_missing_file(const QUrl &url) {
    const bool is_archive = url.path().endsWith(".zbin");
    const QString path = url.path();
    QUrl other_kind = url;
    other_kind.setPath(is_archive ? path.chopped(5) + ".bin" : path.chopped(4) + ".zbin");
    try {
        urlopen(other_kind, TIMEOUT, {}, LONGEST_DOWNLOAD);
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

// Incomplete download. The destructor deletes the file unless it has been renamed.
class PartFile final : public QFile {
public:
    using QFile::QFile;
    ~PartFile() override {
        close(); // otherwise remove() would fail after a write error
        remove();
    }
};

// Calls get, and shows the progress of connecting and downloading. Converts exceptions to TaskFailure.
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
    return download(task, url, name, [&](const DownloadProgress &progress) {
        return urlopen(url, TIMEOUT, progress, LONGEST_DOWNLOAD);
    });
}

void download_to_file(FlashTask &task, const QUrl &url, const QString &name, const QString &file) {
    download(task, url, name, [&](const DownloadProgress &progress) {
        PartFile part(file + ".part");
        if (!part.open(QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Unbuffered))
            throw std::runtime_error(part.errorString().toStdString());
        urlopen(url, TIMEOUT, progress, part);
        part.close();
        if (part.error() != QFile::NoError)
            throw std::runtime_error(part.errorString().toStdString());
        std::filesystem::rename(part.fileName().toStdU16String(), file.toStdU16String()); // replaces an existing file
    });
}
