#pragma once

#include <chrono>

#include <QByteArray>

#include "bindings/quorb_master.h"

// Where a flasher's time comes from. Tests have one that doesn't make them wait.
class FlashClock {
public:
    virtual ~FlashClock() = default;
    virtual std::chrono::steady_clock::time_point now();
    virtual void sleep(std::chrono::milliseconds time);

    static FlashClock &real();
};

// The serial port of the ESP8266 on a Master's WIFI 2.0 extension, tunnelled through the Master. Reading and writing
// throw std::runtime_error when the Master doesn't do its part.
class QNSerial {
public:
    QNSerial(const QuorbMaster &master, FlashClock &clock);

    // Restarts the ESP8266 into the loader in its ROM.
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
