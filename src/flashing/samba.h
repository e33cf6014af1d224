#pragma once

#include <stdexcept>

#include <QByteArray>
#include <QEventLoop>
#include <QSerialPort>

#include "flashing/flash_progress.h"

// With the failure behind it, if there is one: "No Quorb in Bootloader found (cause: ...)".
class SAMBAException : public std::runtime_error {
public:
    explicit SAMBAException(const QString &message, const QString &cause = {});
};

// The firmware is in place, but the board has to be restarted by hand.
class SAMBARebootError : public SAMBAException {
    using SAMBAException::SAMBAException;
};

// A main board in its bootloader: the client of the SAM-BA boot monitor that its microcontroller runs behind a serial
// port. It waits for the board, so use it in a job. Everything throws SAMBAException.
class SAMBA {
public:
    // Opens the port and identifies the chip.
    explicit SAMBA(const QString &port_name, FlashProgress *progress = nullptr,
                   const QString &application_name = "Quorb Viewer");

    quint64 read_uid64();

    // Replaces everything in the flash. The calibration is a block of pack_imu_calibration(), or empty.
    void flash(const QByteArray &firmware, const QByteArray &imu_calibration = {},
               bool lock_imu_calibration_pages = false, bool reboot = true);
    void reset();

    // What all that is made of.

    QByteArray read_word(quint32 address); // 4 bytes
    void write_word(quint32 address, const QByteArray &word);
    quint32 read_uint32(quint32 address);
    void write_uint32(quint32 address, quint32 value);
    QByteArray read_bytes(quint32 address, int length);
    void write_bytes(quint32 address, const QByteArray &data);
    void go(quint32 address);

    void write_flash_command(int command, int argument);

    // Asks up to timeout times, a millisecond apart. The message tells when: "while erasing flash pages". The answer is
    // false after a memory error that return_on_flerr asks for.
    bool wait_for_flash_ready(const QString &message, int timeout = 2000, bool ready = true,
                              bool return_on_flerr = false);

private:
    struct Chip;
    enum class Mode { unknown, terminal, normal }; // the monitor talks to a person, or to a program

    static const Chip &find_chip(quint32 cidr, quint32 exid);
    void open(const QString &port_name, const QString &application_name);
    void change_mode(Mode mode);
    void send(const QByteArray &data);
    QByteArray receive(int length, char end = 0);

    QByteArray to_pages(const QByteArray &data) const;
    void write_pages(const QByteArray &pages, int first_page, const QString &title);
    void verify_pages(const QByteArray &pages, int first_page, const QString &title, const QString &error);
    void set_locks(int command, int first_page, int page_count, const QString &message);
    void set_boot_from_flash();

    QEventLoop dispatcher_; // which a serial port needs in its thread
    QSerialPort port_;
    FlashProgress &progress_;
    Mode mode_ = Mode::unknown;
    const Chip *chip_ = nullptr;
};
