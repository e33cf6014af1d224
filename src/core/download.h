#pragma once

#include <chrono>
#include <functional>
#include <optional>
#include <stdexcept>

#include <QByteArray>
#include <QUrl>

class QFileDevice;

// Downloads throw one of the exceptions below, or another std::runtime_error, e.g. for a time-out while reading.
class HttpError : public std::runtime_error {
public:
    HttpError(int status, const QString &reason);
    const int status; // e.g. 404
};

// The server can't be reached, or its identity can't be verified.
class ConnectionError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The certificate has expired or isn't valid yet, often because this computer's clock is wrong.
class CertificateDateError : public ConnectionError {
    using ConnectionError::ConnectionError;
};

// Called for each chunk received; total is -1 while the size is unknown. Return false to cancel.
using DownloadProgress = std::function<bool(qint64 received, qint64 total)>;

// Downloads a file, and blocks until it is complete. Call it in a job, which can be stopped, never in the GUI thread.
// HTTPS trusts the system's certificate authorities and those in the resource file "CertChain.crt", which must exist.
// timeout applies to each wait for new data, limit to the whole transfer. Returns a null array if cancelled. Throws if
// the server sends a web page instead of the file.
QByteArray urlopen(const QUrl &url, std::chrono::milliseconds timeout, const DownloadProgress &progress = {},
                   std::optional<std::chrono::milliseconds> limit = {});

// Downloads a text of at most a few thousand lines, such as a list of versions. limit applies to the whole transfer.
QByteArray download_small_file(const QUrl &url, std::chrono::milliseconds limit = std::chrono::seconds(30));

// Like the first urlopen(), for files too large to hold in memory: writes the data to target as it arrives. Throws
// std::runtime_error if that fails. target must be open and unbuffered.
void urlopen(const QUrl &url, std::chrono::milliseconds timeout, const DownloadProgress &progress, QFileDevice &target);
