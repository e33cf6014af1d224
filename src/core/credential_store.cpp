#include "core/credential_store.h"

#include <functional>
#include <set>

#include <QElapsedTimer>
#include <QEventLoop>
#include <QTimer>

#include <qt5keychain/keychain.h>

namespace {

// Long enough for somebody who has to unlock the store first.
constexpr int ANSWER_TIMEOUT_MS = 30'000;
// A service that needs longer to fail doesn't answer: after 25 seconds the bus gives up on it.
constexpr int SILENCE_MS = 20'000;

class Keychain final : public CredentialStore {
public:
    std::optional<QString> read(const QString &host, int port) override {
        auto *job = new QKeychain::ReadPasswordJob(SERVICE);
        QString secret;
        if (run(job, host, port, [&] { secret = job->textData(); }) == QKeychain::NoError)
            return secret;
        unread_.insert(key(host, port)); // even if there is no entry: so says a store that is locked, too
        return {};
    }

    bool write(const QString &host, int port, const QString &secret) override {
        // A store that was locked when the program started must not lose its secret when the program ends.
        if (secret.isEmpty() && unread_.contains(key(host, port)))
            return true;
        auto *job = new QKeychain::WritePasswordJob(SERVICE);
        job->setTextData(secret);
        return run(job, host, port) == QKeychain::NoError;
    }

    void remove(const QString &host, int port) override { run(new QKeychain::DeletePasswordJob(SERVICE), host, port); }

private:
    static inline const QString SERVICE = "quorbv";
    static QString key(const QString &host, int port) { return QString("%1:%2").arg(host).arg(port); }

    // The job deletes itself, also when its answer comes too late.
    QKeychain::Error
    run(QKeychain::Job *job, const QString &host, int port, const std::function<void()> &on_answer = [] {}) {
        if (!answers_) {
            delete job;
            return QKeychain::NoBackendAvailable;
        }
        QKeychain::Error error = QKeychain::OtherError;
        QElapsedTimer waited;
        waited.start();
        QEventLoop loop;
        QObject::connect(job, &QKeychain::Job::finished, &loop, [&] {
            error = job->error();
            on_answer();
            loop.quit();
        });
        QTimer::singleShot(ANSWER_TIMEOUT_MS, &loop, &QEventLoop::quit);
        job->setKey(key(host, port));
        job->start();
        loop.exec(QEventLoop::ExcludeUserInputEvents);
        if (error != QKeychain::NoError && error != QKeychain::EntryNotFound && waited.elapsed() > SILENCE_MS)
            answers_ = false; // once is enough to wait for it
        return error;
    }

    bool answers_ = true;
    std::set<QString> unread_;
};

} // namespace

CredentialStore &credentials() {
    static Keychain store;
    return store;
}
