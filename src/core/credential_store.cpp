#include "core/credential_store.h"

#include <atomic>
#include <chrono>
#include <functional>
#include <future>
#include <map>
#include <memory>

#include <QCoreApplication>
#include <QThread>

#include <qt5keychain/keychain.h>

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

// Long enough for the user to unlock the keyring.
constexpr auto ANSWER_TIMEOUT = 30s;
// If a job takes longer than this to fail, the service doesn't respond: D-Bus calls time out after 25 seconds.
constexpr auto SILENCE = 20s;

class Keychain final : public CredentialStore {
public:
    Keychain() {
        thread_.setObjectName("secrets");
        starter_.moveToThread(&thread_);
    }

    ~Keychain() override {
        thread_.quit();
        thread_.wait();
    }

    std::optional<QString> read(const QString &host, int port) override {
        const Answer answer = run([] { return new QKeychain::ReadPasswordJob(SERVICE); }, host, port);
        known_[key(host, port)] = answer.secret; // empty if there is no entry or the keyring is locked: see write()
        return answer.error == QKeychain::NoError ? std::optional(answer.secret) : std::nullopt;
    }

    bool write(const QString &host, int port, const QString &secret) override {
        // Unchanged secrets aren't written: a keyring that was locked at startup must not lose its secret, and one that
        // is locked on exit must not prompt the user for nothing.
        const auto known = known_.find(key(host, port));
        return (known != known_.end() && known->second == secret) || overwrite(host, port, secret);
    }

    // Overwrites the secret first: a locked keyring prompts the user for writes, but silently ignores removals.
    void remove(const QString &host, int port) override {
        if (overwrite(host, port, ""))
            run([] { return new QKeychain::DeletePasswordJob(SERVICE); }, host, port);
    }

private:
    struct Answer {
        QKeychain::Error error = QKeychain::OtherError;
        QString secret = {};
    };

    static inline const QString SERVICE = "quorbv";
    static QString key(const QString &host, int port) { return QString("%1:%2").arg(host).arg(port); }

    bool overwrite(const QString &host, int port, const QString &secret) {
        const auto make_job = [secret] {
            auto *job = new QKeychain::WritePasswordJob(SERVICE);
            job->setTextData(secret);
            return job;
        };
        known_.erase(key(host, port));
        return run(make_job, host, port).error == QKeychain::NoError;
    }

    // The job deletes itself, even if it finishes after the time-out.
    Answer run(const std::function<QKeychain::Job *()> &make_job, const QString &host, int port) {
        if (!answers_)
            return {QKeychain::NoBackendAvailable};
        thread_.start(); // no-op if already running
        const auto promise = std::make_shared<std::promise<Answer>>();
        QMetaObject::invokeMethod(&starter_, [=, this] {
            QKeychain::Job *job = make_job();
            QObject::connect(job, &QKeychain::Job::finished, [this, promise, job] {
                if (job->error() == QKeychain::NoError || job->error() == QKeychain::EntryNotFound)
                    answers_ = true; // even if the user has unlocked the keyring only after the time-out
                const auto *read = qobject_cast<QKeychain::ReadPasswordJob *>(job);
                promise->set_value({job->error(), read ? read->textData() : QString()});
            });
            job->setKey(key(host, port));
            job->start();
        });

        Answer answer;
        const auto start = Clock::now();
        for (auto future = promise->get_future(); Clock::now() - start < ANSWER_TIMEOUT;) {
            if (future.wait_for(10ms) == std::future_status::ready) {
                answer = future.get();
                break;
            }
            QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
        }
        if (answer.error != QKeychain::NoError && answer.error != QKeychain::EntryNotFound &&
            Clock::now() - start > SILENCE)
            answers_ = false; // don't wait for it again
        return answer;
    }

    // All jobs run on this thread: the keychain library starts a job only after the thread that ran the first one has
    // processed the end of the previous one.
    QThread thread_;
    QObject starter_;
    std::atomic<bool> answers_ = true;
    std::map<QString, QString> known_; // secrets as they were read
};

} // namespace

CredentialStore &credentials() {
    static Keychain store;
    return store;
}
