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

// Passes work from any thread to the GUI thread.
//
// Each deliver() posts an ASYNC_EVENT to an internal object, which calls async_event_handler(). The application object
// needs no hook for it; a plain QCoreApplication is enough.

constexpr auto ASYNC_EVENT = static_cast<QEvent::Type>(12345);

// Runs f in the GUI thread, in the order of the calls, unless context has been destroyed by then. Exceptions thrown by
// f are reported. f is also destroyed in the GUI thread. Other threads must pass a QPointer that was created in the GUI
// thread: creating one themselves would race with the object's destruction.
void deliver(QPointer<QObject> context, std::function<void()> f);

// Runs the functions delivered so far. Those delivered meanwhile wait for their own event, so that a flood of device
// callbacks can't block repainting.
void async_event_handler();

// Creates a Qt object in the GUI thread on behalf of a worker thread, which blocks until then. Returns null if the
// constructor throws; the exception is reported. Never call it in a device callback: it would deadlock with the GUI
// thread, which waits for running callbacks when it disconnects.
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
