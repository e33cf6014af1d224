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

// Long enough for somebody who has to unlock the store first.
constexpr auto ANSWER_TIMEOUT = 30s;
// A service that needs longer to fail doesn't answer: after 25 seconds the bus gives up on it.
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
        known_[key(host, port)] = answer.secret; // empty if there is no entry: so says a store that is locked, too
        return answer.error == QKeychain::NoError ? std::optional(answer.secret) : std::nullopt;
    }

    bool write(const QString &host, int port, const QString &secret) override {
        // What nobody has changed stays as it is. A store that was locked when the program started must not lose its
        // secret when the program ends, and one that is locked by then needs no user to unlock it.
        const auto known = known_.find(key(host, port));
        return (known != known_.end() && known->second == secret) || overwrite(host, port, secret);
    }

    // A store that is locked removes nothing, without a word. It lets its user unlock it only for what is written.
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

    // The job deletes itself, also when its answer comes too late.
    Answer run(const std::function<QKeychain::Job *()> &make_job, const QString &host, int port) {
        if (!answers_)
            return {QKeychain::NoBackendAvailable};
        thread_.start(); // unless it runs already
        const auto promise = std::make_shared<std::promise<Answer>>();
        QMetaObject::invokeMethod(&starter_, [=, this] {
            QKeychain::Job *job = make_job();
            QObject::connect(job, &QKeychain::Job::finished, [this, promise, job] {
                if (job->error() == QKeychain::NoError || job->error() == QKeychain::EntryNotFound)
                    answers_ = true; // again, when its user has unlocked it too late for this answer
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
            answers_ = false; // once is enough to wait for it
        return answer;
    }

    // All jobs run here: each waits until the thread of the first one has heard that the one before has ended.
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
