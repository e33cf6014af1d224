#include "core/download.h"

#include <algorithm>
#include <memory>
#include <optional>

#include <QEventLoop>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QSslConfiguration>
#include <QTimer>

#include "core/failure.h"
#include "core/file_writing.h"
#include "core/job.h"
#include "core/resources.h"

static constexpr int MEBIBYTE = 1024 * 1024;

HttpError::HttpError(int status, const QString &reason)
    : std::runtime_error(QString("HTTP Error %1: %2").arg(status).arg(reason).toStdString()), status(status) {}

static QSslConfiguration trusted_authorities() {
    const auto chain = get_resources_path("CertChain.crt");
    if (!chain)
        throw std::runtime_error("The certificate chain CertChain.crt is missing");
    auto configuration = QSslConfiguration::defaultConfiguration();
    configuration.setCaCertificates(QSslConfiguration::systemCaCertificates() + QSslCertificate::fromPath(*chain));
    return configuration;
}

// Plain HTTP has no handshake that would show whether the server was reached. Only these errors mean that it wasn't.
static bool is_unreachable(QNetworkReply::NetworkError error) {
    return error == QNetworkReply::ConnectionRefusedError || error == QNetworkReply::HostNotFoundError ||
           error == QNetworkReply::UnknownNetworkError;
}

static bool is_about_dates(const QList<QSslError> &errors) {
    return std::ranges::any_of(errors, [](const QSslError &error) {
        return error.error() == QSslError::CertificateNotYetValid || error.error() == QSslError::CertificateExpired;
    });
}

// Throws the matching exception from the header.
static void throw_error(const QNetworkReply &reply, bool encrypted, bool is_date_wrong) {
    const int status = reply.attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (status >= 400)
        throw HttpError(status, reply.attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString());
    const bool timed_out = reply.error() == QNetworkReply::OperationCanceledError;
    const std::string text = timed_out ? "The server did not answer in time" : reply.errorString().toStdString();
    if (is_date_wrong)
        throw CertificateDateError(text);
    if (reply.url().scheme() == "https" ? !encrypted : is_unreachable(reply.error()))
        throw ConnectionError(text);
    throw std::runtime_error(text);
}

struct Limits {
    std::chrono::milliseconds silence; // maximum time without new data
    std::optional<std::chrono::milliseconds> whole;
    bool takes_web_page = false; // for text files, whose parsers reject it themselves
};

// Captive portals, and servers that have moved their files, send a web page instead of the file. Without this check, it
// would be flashed as firmware.
static bool is_web_page(const QNetworkReply &reply, QByteArray start) {
    if (start.startsWith("\xEF\xBB\xBF"))
        start.remove(0, 3);
    start = start.trimmed().toLower();
    return reply.header(QNetworkRequest::ContentTypeHeader).toString().startsWith("text/html", Qt::CaseInsensitive) ||
           start.startsWith("<!") || start.startsWith("<?xml") || start.startsWith("<html");
}

// Passes each chunk to take() as it arrives. Returns false if cancelled.
static bool download(const QUrl &url, const Limits &limits, const DownloadProgress &progress,
                     const std::function<void(const QByteArray &)> &take) {
    QNetworkRequest request(url);
    request.setTransferTimeout(static_cast<int>(limits.silence.count()));
    // By default, Qt requests compressed replies, and accepts a truncated one as complete.
    request.setRawHeader("Accept-Encoding", "identity");
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::NoLessSafeRedirectPolicy);
    if (url.scheme() == "https")
        request.setSslConfiguration(trusted_authorities());

    QEventLoop loop; // must come first: creates the event dispatcher that the timers need
    QNetworkAccessManager manager;
    const std::unique_ptr<QNetworkReply> reply(manager.get(request));
    bool encrypted = false, is_date_wrong = false, cancelled = false;
    QObject::connect(reply.get(), &QNetworkReply::encrypted, [&] { encrypted = true; });
    QObject::connect(reply.get(), &QNetworkReply::sslErrors,
                     [&](const QList<QSslError> &errors) { is_date_wrong = is_about_dates(errors); });
    QObject::connect(reply.get(), &QNetworkReply::downloadProgress, [&](qint64 received, qint64 total) {
        bool go_on = !progress;
        if (progress)
            guard([&] { go_on = progress(received, total); });
        if (!go_on && !cancelled) {
            cancelled = true;
            reply->abort();
        }
    });
    if (limits.whole)
        QTimer::singleShot(*limits.whole, reply.get(), &QNetworkReply::abort);
    std::exception_ptr not_taken;
    QByteArray start;
    const auto take_piece = [&] {
        // Redirects and errors have bodies, too.
        if (not_taken || reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() / 100 != 2)
            return;
        try {
            const QByteArray encoding = reply->rawHeader("Content-Encoding");
            if (!encoding.isEmpty() && encoding.compare("identity", Qt::CaseInsensitive) != 0)
                throw std::runtime_error("The server sent the file in an unexpected encoding");
            const QByteArray piece = reply->readAll();
            start += piece.left(100 - start.size());
            if (!limits.takes_web_page && is_web_page(*reply, start))
                throw std::runtime_error("The server sent a web page instead of the file");
            take(piece);
        } catch (...) {
            not_taken = std::current_exception();
            reply->abort();
        }
    };
    QObject::connect(reply.get(), &QNetworkReply::readyRead, take_piece);
    QObject::connect(reply.get(), &QNetworkReply::finished, &loop, &QEventLoop::quit);
    {
        const std::stop_callback leave(
            job_token(), [&loop] { QMetaObject::invokeMethod(&loop, &QEventLoop::quit, Qt::QueuedConnection); });
        loop.exec();
    }
    check_job();

    if (not_taken)
        std::rethrow_exception(not_taken);
    if (cancelled)
        return false;
    if (reply->error() != QNetworkReply::NoError)
        throw_error(*reply, encrypted, is_date_wrong);
    take_piece();
    if (not_taken)
        std::rethrow_exception(not_taken);
    return true;
}

static QByteArray download_to_memory(const QUrl &url, const Limits &limits, const DownloadProgress &progress,
                                     int size_limit) {
    QByteArray body = "";
    const bool complete = download(url, limits, progress, [&](const QByteArray &piece) {
        if (piece.size() > size_limit - body.size())
            throw std::runtime_error("The file is too large");
        body += piece;
    });
    return complete ? body : QByteArray();
}

QByteArray urlopen(const QUrl &url, std::chrono::milliseconds timeout, const DownloadProgress &progress,
                   std::optional<std::chrono::milliseconds> limit) {
    return download_to_memory(url, {timeout, limit}, progress, 256 * MEBIBYTE); // much larger than any published file
}

QByteArray download_small_file(const QUrl &url, std::chrono::milliseconds limit) {
    return download_to_memory(url, {std::min<std::chrono::milliseconds>(limit, std::chrono::seconds(10)), limit, true},
                              {}, 4 * MEBIBYTE);
}

void urlopen(const QUrl &url, std::chrono::milliseconds timeout, const DownloadProgress &progress,
             QFileDevice &target) {
    download(url, {timeout, {}}, progress, [&](const QByteArray &piece) {
        if (const auto error = write_all(target, piece))
            throw std::runtime_error(error->toStdString());
    });
}
