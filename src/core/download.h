#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <stdexcept>

#include <QByteArray>
#include <QUrl>

class QIODevice;

// Downloads fail with one of these two, or with another std::runtime_error: a time-out while reading, say.
class HttpError : public std::runtime_error {
public:
    HttpError(int status, const QString &reason);
    const int status; // 404
};

// The server can't be reached, or isn't the one it claims to be.
class ConnectionError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Its certificate isn't valid at the time that this computer's clock shows, which is often wrong.
class CertificateDateError : public ConnectionError {
    using ConnectionError::ConnectionError;
};

// Called for each piece that arrives; total is -1 while the size is unknown. Returning false cancels.
using DownloadProgress = std::function<bool(qint64 received, qint64 total)>;

// Downloads a file and waits for it, so never call it in the GUI thread, but in a job, which can be stopped. Servers
// are trusted by the system's authorities and by those in the resource file "CertChain.crt", which must be there. The
// time-out counts from the last byte, the limit is for the whole transfer. A cancelled download gives a null array. A
// web page in place of the file is a failure.
QByteArray urlopen(const QUrl &url, std::chrono::milliseconds timeout, const DownloadProgress &progress = {},
                   std::optional<std::chrono::milliseconds> limit = {});

// A text of at most a few thousand lines, such as a list of versions. No server can keep it going.
QByteArray download_small_file(const QUrl &url, std::chrono::milliseconds limit = std::chrono::seconds(30));

// The same for what is too large to be held in memory: it is written to the target while it comes in. Throws a
// std::runtime_error when that can't take it.
void urlopen(const QUrl &url, std::chrono::milliseconds timeout, const DownloadProgress &progress, QIODevice &target);
