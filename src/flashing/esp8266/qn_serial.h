#pragma once

#include <chrono>

#include <QByteArray>

#include "bindings/quorb_master.h"

// Clock of the flasher. Tests replace it, so that they don't have to wait.
class FlashClock {
public:
    virtual ~FlashClock() = default;
    virtual std::chrono::steady_clock::time_point now();
    virtual void sleep(std::chrono::milliseconds time);

    static FlashClock &real();
};

// Serial port of the ESP8266 on a Master's WIFI 2.0 extension, tunnelled through the Master. read() and write() throw
// std::runtime_error if a call to the Master fails.
class QNSerial {
public:
    QNSerial(const QuorbMaster &master, FlashClock &clock);

    // Restarts the ESP8266 in its ROM bootloader.
    void start_bootloader() { master_.start_wifi2_bootloader(); }

    void write(const QByteArray &data);
    QByteArray read(int size); // less after a time-out
    int waiting() const { return buffer_.size(); }

    void set_timeout(std::chrono::milliseconds timeout) { timeout_ = timeout; }
    void pause(std::chrono::milliseconds time) { clock_.sleep(time); }

private:
    const QuorbMaster master_;
    FlashClock &clock_;
    std::chrono::milliseconds timeout_{1000};
    QByteArray buffer_;
};
