#include "core/deliver.h"

#include <deque>
#include <mutex>

#include <QCoreApplication>

namespace {

struct Delivery {
    QPointer<QObject> context;
    std::function<void()> run;
};

class Mailbox : public QObject {
public:
    // Never destroyed, since threads may deliver until the process exits.
    static Mailbox &instance() {
        static Mailbox &mailbox = *new Mailbox;
        return mailbox;
    }

    void add(Delivery delivery) {
        {
            const std::lock_guard lock(mutex_);
            deliveries_.push_back(std::move(delivery));
        }
        QCoreApplication::postEvent(this, new QEvent(ASYNC_EVENT));
    }

    void run_waiting() {
        for (std::size_t count = size(); count > 0; count--)
            if (const auto delivery = take(); delivery && delivery->context)
                guard(delivery->run);
    }

private:
    Mailbox() { moveToThread(QCoreApplication::instance()->thread()); }

    bool event(QEvent *event) override {
        if (event->type() != ASYNC_EVENT)
            return QObject::event(event);
        async_event_handler();
        return true;
    }

    std::size_t size() {
        const std::lock_guard lock(mutex_);
        return deliveries_.size();
    }

    // The queue may be empty if a delivered function has run a nested event loop.
    std::optional<Delivery> take() {
        const std::lock_guard lock(mutex_);
        if (deliveries_.empty())
            return std::nullopt;
        std::optional<Delivery> first(std::move(deliveries_.front()));
        deliveries_.pop_front();
        return first;
    }

    std::mutex mutex_;
    std::deque<Delivery> deliveries_;
};

} // namespace

void deliver(QPointer<QObject> context, std::function<void()> f) {
    Mailbox::instance().add({std::move(context), std::move(f)});
}

void async_event_handler() {
    Mailbox::instance().run_waiting();
}
