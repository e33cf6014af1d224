#include "core/download.h"

#include <gtest/gtest.h>

#include <optional>

#include <QProcess>
#include <QSslKey>
#include <QSslSocket>
#include <QTcpServer>
#include <QTemporaryDir>
#include <QtTest>

#include "core/failure.h"
#include "core/resources.h"
#include "tests/support/soon.h"

using namespace std::chrono_literals;

namespace {

// Answers every request with the same bytes and keeps the connection open. If slow, it then adds a byte every 150 ms.
class Server : public QTcpServer {
public:
    explicit Server(QByteArray answer, const QString &identity = {}) : answer_(std::move(answer)), identity_(identity) {
        listen(QHostAddress::LocalHost);
    }

    bool is_slow = false;

    QUrl url(const QString &host) const {
        return QString("%1://%2:%3/file").arg(identity_.isEmpty() ? "http" : "https", host).arg(serverPort());
    }

private:
    void incomingConnection(qintptr descriptor) override {
        auto *socket = new QSslSocket(this);
        socket->setSocketDescriptor(descriptor);
        connect(socket, &QSslSocket::readyRead, this, [this, socket] {
            if (!socket->readAll().endsWith("\r\n\r\n"))
                return;
            socket->write(answer_);
            if (!is_slow)
                return;
            auto *timer = new QTimer(socket);
            connect(timer, &QTimer::timeout, socket, [socket] { socket->write("x"); });
            timer->start(150ms);
        });
        if (identity_.isEmpty())
            return;
        QFile key(identity_ + ".key");
        key.open(QIODevice::ReadOnly);
        socket->setLocalCertificate(identity_ + ".crt");
        socket->setPrivateKey(QSslKey(&key, QSsl::Rsa));
        socket->startServerEncryption();
    }

    const QByteArray answer_;
    const QString identity_;
};

struct Outcome {
    QByteArray body;
    std::exception_ptr failure;

    template <class E> std::optional<E> failure_as() const {
        try {
            if (failure)
                std::rethrow_exception(failure);
        } catch (const E &e) {
            return e;
        } catch (...) {
        }
        return {};
    }
};

// Downloads on another thread, while this one runs the server.
Outcome run(const std::function<QByteArray()> &download) {
    Outcome outcome;
    std::atomic<bool> done = false;
    auto thread = start_thread("download", [&] {
        try {
            outcome.body = download();
        } catch (...) {
            outcome.failure = std::current_exception();
        }
        done = true;
    });
    EXPECT_TRUE(soon([&] { return done.load(); }));
    thread.join();
    return outcome;
}

Outcome download(const QUrl &url, const DownloadProgress &progress = {}, std::chrono::milliseconds timeout = 10s) {
    return run([&] { return urlopen(url, timeout, progress); });
}

} // namespace

TEST(Download, ReturnsTheBodyAndReportsProgress) {
    const Server server("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello");
    std::pair<qint64, qint64> last;
    const Outcome outcome = download(server.url("localhost"), [&](qint64 received, qint64 total) {
        last = {received, total};
        return true;
    });
    EXPECT_EQ(outcome.body, "hello");
    EXPECT_EQ(last, std::pair(qint64{5}, qint64{5}));
}

TEST(Download, ReturnsNothingIfCancelled) {
    Server server("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhel");
    server.is_slow = true;
    const Outcome outcome = download(server.url("localhost"), [](qint64, qint64) { return false; });
    EXPECT_FALSE(outcome.failure);
    EXPECT_TRUE(outcome.body.isNull());
}

// Decompressing would hide that a part of the file is missing.
TEST(Download, RejectsCompressedReplies) {
    for (const QByteArray encoding : {"gzip", "Identity"}) {
        const Server server("HTTP/1.1 200 OK\r\nContent-Encoding: " + encoding + "\r\nContent-Length: 5\r\n\r\nhello");
        const Outcome outcome = download(server.url("localhost"));
        EXPECT_EQ(outcome.body, encoding == "gzip" ? "" : "hello");
        EXPECT_EQ(!outcome.failure, encoding != "gzip");
    }
}

// Otherwise, devices would be flashed with the page.
TEST(Download, RejectsAWebPageInsteadOfTheFile) {
    for (const QByteArray page :
         {"Content-Type: Text/HTML; charset=utf-8\r\n\r\nLog in", "\r\n\xEF\xBB\xBF\n<!DOCTYPE html>",
          "\r\n<!-- moved --><html>", "\r\n<?xml version='1.0'?>", "\r\n<HTML>"}) {
        const Server server("HTTP/1.1 200 OK\r\nConnection: close\r\n" + page);
        const auto failure = download(server.url("localhost")).failure_as<std::runtime_error>();
        ASSERT_TRUE(failure) << page.constData();
        EXPECT_STREQ(failure->what(), "The server sent a web page instead of the file");
    }
}

TEST(Download, LimitsSizeAndTimeOfSmallFiles) {
    Server slow("HTTP/1.1 200 OK\r\nContent-Length: 300\r\n\r\nquorbs:"); // takes 44 seconds
    slow.is_slow = true;
    EXPECT_TRUE(run([&] { return download_small_file(slow.url("localhost"), 1s); }).failure);
    EXPECT_TRUE(run([&] { return urlopen(slow.url("localhost"), 10s, {}, 1s); }).failure);

    const Server endless("HTTP/1.1 200 OK\r\n\r\n" + QByteArray(5'000'000, 'x'));
    const Outcome outcome = run([&] { return download_small_file(endless.url("localhost")); });
    ASSERT_TRUE(outcome.failure);
    EXPECT_STREQ(outcome.failure_as<std::runtime_error>()->what(), "The file is too large");
}

TEST(Download, DistinguishesErrorStatusUnreachableServerAndTimeOut) {
    const Server missing("HTTP/1.1 404 Not Found\r\nContent-Length: 0\r\n\r\n");
    const auto error = download(missing.url("localhost")).failure_as<HttpError>();
    ASSERT_TRUE(error);
    EXPECT_EQ(error->status, 404);
    EXPECT_STREQ(error->what(), "HTTP Error 404: Not Found");

    Server closed("");
    const QUrl unused = closed.url("localhost");
    closed.close();
    EXPECT_TRUE(download(unused).failure_as<ConnectionError>());

    for (const QByteArray answer : {"", "HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhel"}) {
        const Server stalled(answer);
        const Outcome outcome = download(stalled.url("localhost"), {}, 2s);
        EXPECT_TRUE(outcome.failure);
        EXPECT_FALSE(outcome.failure_as<ConnectionError>());
    }
}

TEST(Download, TrustsTheCertificateChainBesideTheProgramButNoOtherHostName) {
    const QTemporaryDir directory;
    const QString identity = directory.filePath("server");
    ASSERT_EQ(QProcess::execute("openssl", {"req", "-x509", "-newkey", "rsa:2048", "-nodes", "-days", "2", "-subj",
                                            "/CN=localhost", "-addext", "subjectAltName=DNS:localhost", "-keyout",
                                            identity + ".key", "-out", identity + ".crt"}),
              0);
    const Server server("HTTP/1.1 200 OK\r\nContent-Length: 5\r\n\r\nhello", identity);

    EXPECT_TRUE(download(server.url("localhost")).failure_as<ConnectionError>()) << "unknown authority";

    set_resources_directory(directory.path());
    EXPECT_TRUE(download(server.url("localhost")).failure) << "no certificate chain at all";
    ASSERT_TRUE(QFile::copy(identity + ".crt", directory.filePath("CertChain.crt")));
    EXPECT_EQ(download(server.url("localhost")).body, "hello");
    EXPECT_TRUE(download(server.url("127.0.0.1")).failure_as<ConnectionError>()) << "another host name";

    const Server silent("", identity), deaf("");
    const Outcome outcome = download(silent.url("localhost"), {}, 2s);
    EXPECT_TRUE(outcome.failure);
    EXPECT_FALSE(outcome.failure_as<ConnectionError>()) << "it proved who it is";
    QUrl unproven = deaf.url("localhost");
    unproven.setScheme("https");
    EXPECT_TRUE(download(unproven, {}, 500ms).failure_as<ConnectionError>());
    EXPECT_FALSE(download(server.url("127.0.0.1")).failure_as<CertificateDateError>());

    // A certificate that has expired, as if the clock were wrong.
    const QString chain = directory.filePath("CertChain.crt");
    ASSERT_EQ(QProcess::execute("openssl", {"x509", "-in", identity + ".crt", "-signkey", identity + ".key", "-days",
                                            "0", "-out", chain}),
              0);
    QFile::remove(identity + ".crt");
    ASSERT_TRUE(QFile::copy(chain, identity + ".crt"));
    EXPECT_TRUE(download(server.url("localhost")).failure_as<CertificateDateError>());
    set_resources_directory(QFileInfo(get_program_path()).path());
}
