#include "oxa/console/serial_session.h"

#include <mutex>
#include <stdexcept>
#include <utility>

#include <QEventLoop>
#include <QSerialPort>

#include "core/job.h"
#include "core/open_serial_port.h"

namespace oxa {

// What the job and the GUI thread share.
class SerialSession::Line {
public:
    void serve(const QString &path, const std::function<void()> &on_change) {
        QEventLoop events; // which the port needs in its thread
        QSerialPort port;
        open_serial_port(port, path);
        const std::stop_callback stop(job_token(), [&events] { events.wakeUp(); });
        {
            const std::scoped_lock lock(mutex_);
            events_ = &events;
        }
        while (!job_token().stop_requested() && port.error() == QSerialPort::NoError) {
            port.write(take_output());
            events.processEvents(QEventLoop::WaitForMoreEvents);
            if (receive(port.readAll()))
                on_change();
        }
        // A port that is gone stays gone, even when its cable is plugged in again. The screen stays, too.
        const std::scoped_lock lock(mutex_);
        events_ = nullptr;
        is_gone_ = true;
    }

    void write(const QString &keys) {
        const std::scoped_lock lock(mutex_);
        output_ += terminal_.pipe(keys).toUtf8();
        if (events_)
            events_->wakeUp();
        else if (std::exchange(is_gone_, false)) // tells it once, not for every key
            guard([] { throw std::runtime_error("Could not write to serial console: its port is gone"); });
    }

    Terminal::Dump dump() {
        const std::scoped_lock lock(mutex_);
        is_change_known_ = false;
        return terminal_.dump();
    }

private:
    QByteArray take_output() {
        const std::scoped_lock lock(mutex_);
        return std::exchange(output_, {});
    }

    // Whether that is news for the window.
    bool receive(const QByteArray &data) {
        if (data.isEmpty())
            return false;
        const std::scoped_lock lock(mutex_);
        for (const char &byte : data) { // one by one, because a later request would take the answer away
            terminal_.write({&byte, 1});
            output_ += terminal_.read();
        }
        return !std::exchange(is_change_known_, true);
    }

    std::mutex mutex_;
    Terminal terminal_{COLUMNS, ROWS};
    QByteArray output_;            // for the port
    bool is_change_known_ = false; // the window will soon ask for a dump
    QEventLoop *events_ = nullptr; // of the job, while the port is open
    bool is_gone_ = false;         // and nobody has been told
};

SerialSession::SerialSession(const QString &port, QObject *context, std::function<void()> on_change,
                             std::function<void(const Failure &)> on_error)
    : line_(std::make_shared<Line>()),
      job_(run_job(
          context,
          [line = line_, port, on_change = in_gui_thread(context, std::move(on_change))] {
              line->serve(port, on_change);
          },
          Ignore{}, std::move(on_error))) {}

SerialSession::~SerialSession() {
    job_.request_stop();
}

void SerialSession::write(const QString &keys) {
    line_->write(keys);
}

Terminal::Dump SerialSession::dump() {
    return line_->dump();
}

} // namespace oxa
