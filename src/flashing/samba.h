#pragma once

#include <stdexcept>

#include <QByteArray>
#include <QEventLoop>
#include <QSerialPort>

#include "flashing/flash_progress.h"

// The message includes the cause, if there is one: "No Quorb in Bootloader found (cause: ...)".
class SAMBAException : public std::runtime_error {
public:
    explicit SAMBAException(const QString &message, const QString &cause = {});
};

// The firmware has been written, but the board has to be restarted by hand.
class SAMBARebootError : public SAMBAException {
    using SAMBAException::SAMBAException;
};

// Client of the SAM-BA boot monitor, which a main board in its bootloader runs on a serial port. Waits for the board,
// so use it in a job. All functions throw SAMBAException.
class SAMBA {
public:
    // Opens the port and identifies the chip.
    explicit SAMBA(const QString &port_name, FlashProgress *progress = nullptr,
                   const QString &application_name = "Quorb Viewer");

    quint64 read_uid64();

    // Replaces the whole content of the flash. imu_calibration is a result of pack_imu_calibration(), or empty.
    void flash(const QByteArray &firmware, const QByteArray &imu_calibration = {},
               bool lock_imu_calibration_pages = false, bool reboot = true);
    void reset();

    // Low-level functions

    QByteArray read_word(quint32 address); // 4 bytes
    void write_word(quint32 address, const QByteArray &word);
    quint32 read_uint32(quint32 address);
    void write_uint32(quint32 address, quint32 value);
    QByteArray read_bytes(quint32 address, int length);
    void write_bytes(quint32 address, const QByteArray &data);
    void go(quint32 address);

    void write_flash_command(int command, int argument);

    // Polls the status up to timeout times, 1 ms apart. message completes the error text, as in "while erasing flash
    // pages". After a memory error, returns false if return_on_flerr is set, and throws otherwise.
    bool wait_for_flash_ready(const QString &message, int timeout = 2000, bool ready = true,
                              bool return_on_flerr = false);

private:
    struct Chip;
    enum class Mode { unknown, terminal, normal }; // the monitor's protocols for people and for programs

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

    QEventLoop dispatcher_; // needed by the serial port in its thread
    QSerialPort port_;
    FlashProgress &progress_;
    Mode mode_ = Mode::unknown;
    const Chip *chip_ = nullptr;
};
