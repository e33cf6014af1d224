#pragma once

#include <functional>
#include <semaphore>
#include <utility>

#include <QCoreApplication>
#include <QEvent>
#include <QObject>
#include <QPointer>
#include <QThread>

#include "core/failure.h"

// Brings work from any thread to the GUI thread.
//
// Each deliver() posts one event of type ASYNC_EVENT to an object of its own, which then calls
// async_event_handler(): a plain QCoreApplication is enough, the application object needs no hook for it.

constexpr auto ASYNC_EVENT = static_cast<QEvent::Type>(12345);

// Runs f in the GUI thread, in the order of the calls, unless context is gone by then. What f throws is
// reported. f is also destroyed in the GUI thread. On another thread use a QPointer that was made in the GUI
// thread: a plain pointer to an object that may just be dying is no safe beginning for one.
void deliver(QPointer<QObject> context, std::function<void()> f);

// Runs what has been delivered up to now. What is delivered meanwhile waits for its own event, so that a busy
// bus can't keep the window from painting.
void async_event_handler();

// Makes a Qt object on behalf of a worker thread, which waits for it. The answer is null if its constructor
// throws; the exception is reported. Never call it in a device callback: disconnecting waits for those in the
// GUI thread.
template <class T, class... Arguments> T *create_object_in_qt_main_thread(Arguments &&...arguments) {
    T *object = nullptr;
    const auto create = [&] { guard([&] { object = new T(std::forward<Arguments>(arguments)...); }); };
    QObject *application = QCoreApplication::instance();
    if (QThread::currentThread() == application->thread()) {
        create();
    } else {
        std::binary_semaphore created(0);
        deliver(application, [&] {
            create();
            created.release();
        });
        created.acquire();
    }
    return object;
}
