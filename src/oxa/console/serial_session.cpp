#include "oxa/console/serial_session.h"

#include <mutex>
#include <stdexcept>
#include <utility>

#include <QEventLoop>
#include <QSerialPort>

#include "core/job.h"
#include "core/open_serial_port.h"

namespace oxa {

// State shared by the job and the GUI thread.
class SerialSession::Line {
public:
    void serve(const QString &path, const std::function<void()> &on_change) {
        QEventLoop events; // needed by the port, in its thread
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
        // A lost port isn't reopened, even if its cable is plugged in again. The screen remains visible.
        const std::scoped_lock lock(mutex_);
        events_ = nullptr;
        is_gone_ = true;
    }

    void write(const QString &keys) {
        const std::scoped_lock lock(mutex_);
        output_ += terminal_.pipe(keys).toUtf8();
        if (events_)
            events_->wakeUp();
        else if (std::exchange(is_gone_, false)) // reports it once, not for every key
            guard([] { throw std::runtime_error("Could not write to serial console: the port was disconnected"); });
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

    // Returns whether on_change has to be called.
    bool receive(const QByteArray &data) {
        if (data.isEmpty())
            return false;
        const std::scoped_lock lock(mutex_);
        for (const char &byte : data) { // byte by byte, since a later request would replace the answer
            terminal_.write({&byte, 1});
            output_ += terminal_.read();
        }
        return !std::exchange(is_change_known_, true);
    }

    std::mutex mutex_;
    Terminal terminal_{COLUMNS, ROWS};
    QByteArray output_;            // for the port
    bool is_change_known_ = false; // on_change was called, but dump() not yet
    QEventLoop *events_ = nullptr; // of the job, while the port is open
    bool is_gone_ = false;         // the port was lost, which wasn't reported yet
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
