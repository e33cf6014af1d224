#include "flashing/samba.h"

#include <algorithm>
#include <chrono>
#include <climits>
#include <thread>

#include <QDeadlineTimer>
#include <QtEndian>

#include "core/job.h"
#include "core/open_serial_port.h"

using namespace std::chrono_literals;

struct SAMBA::Chip {
    quint32 cidr, cidr_of_revision_b;
    quint32 exid; // 0 for any
    int family;
    int pages, page_size, lock_bits;

    int flash_size() const { return pages * page_size; }
    int pages_per_lock() const { return pages / lock_bits; }
};

namespace {

constexpr auto READ_TIMEOUT = 5s, WRITE_TIMEOUT = 5s;

constexpr quint32 FLASH_START = 0x00400000;
constexpr quint32 CHIPID_CIDR = 0x400E0740, CHIPID_EXID = 0x400E0744;

// Flash controller
constexpr quint32 EEFC_FMR = 0x400E0A00, EEFC_FCR = 0x400E0A04, EEFC_FSR = 0x400E0A08;
enum Status { FRDY = 1, FCMDE = 2, FLOCKE = 4, FLERR = 8 };
enum Command {
    WRITE_PAGE = 1,
    ERASE_ALL = 5,
    SET_LOCK_BIT = 8,
    CLEAR_LOCK_BIT = 9,
    SET_GPNVM_BIT = 11,
    START_READ_UNIQUE_ID = 14,
    STOP_READ_UNIQUE_ID = 15,
};

// Reset controller
constexpr quint32 RSTC_CR = 0x400E1400, RSTC_MR = 0x400E1408;

// Distance of the factory calibration from the end of the flash, as expected by the IMU's firmware.
constexpr int IMU_CALIBRATION_FROM_END = 8192 + 12 + 1024;

QString hex(quint32 number) {
    return QString::asprintf("%X", number);
}

QString at(const char *message, quint32 address) {
    return message + QString::asprintf(" address 0x%08X", address);
}

// Calls f. If the port fails, throws SAMBAException with message, which says what was being done.
template <class F> auto explained(const QString &message, F f) {
    try {
        return f();
    } catch (const std::runtime_error &error) {
        throw SAMBAException(message, error.what());
    }
}

struct NoProgress : FlashProgress {
    void reset(const QString &, int) override {}
    void update(int) override {}
} no_progress;

} // namespace

SAMBAException::SAMBAException(const QString &message, const QString &cause)
    : std::runtime_error((cause.isEmpty() ? message : message + " (cause: " + cause + ")").toStdString()) {}

SAMBA::SAMBA(const QString &port_name, FlashProgress *progress, const QString &application_name)
    : progress_(progress ? *progress : no_progress) {
    open(port_name, application_name);
    try {
        change_mode(Mode::terminal);
        change_mode(Mode::normal);
    } catch (const SAMBAException &error) {
        throw SAMBAException("No Quorb in Bootloader found", error.what());
    }
    const quint32 cidr = read_uint32(CHIPID_CIDR);
    chip_ = &find_chip(cidr, read_uint32(CHIPID_EXID));
}

const SAMBA::Chip &SAMBA::find_chip(quint32 cidr, quint32 exid) {
    static constexpr Chip CHIPS[] = {
        {0x289A0760, 0x289A0760, 0, 3, 512, 256, 8},            // SAM3S2B
        {0x28A00960, 0x28A00960, 0, 3, 1024, 256, 16},          // SAM3S4C
        {0x289B07E0, 0x289B07E1, 0, 4, 256, 512, 16},           // SAM4S2B
        {0x28AB09E0, 0x28AB09E1, 0, 4, 512, 512, 32},           // SAM4S4C
        {0x28AC0CE0, 0x28AC0CE1, 0, 4, 2048, 512, 128},         // SAM4S16C
        {0xA3CC0CE0, 0xA3CC0CE1, 0x00120209, 4, 1024, 512, 64}, // SAM4E8C
        {0xA3CC0CE0, 0xA3CC0CE1, 0x00120200, 4, 2048, 512, 128} // SAM4E16E
    };
    const auto chip = std::ranges::find_if(CHIPS, [&](const Chip &chip) {
        return (chip.cidr == cidr || chip.cidr_of_revision_b == cidr) && (chip.exid == 0 || chip.exid == exid);
    });
    if (chip == std::end(CHIPS))
        throw SAMBAException(QString::asprintf("Quorb has unknown CHIPID: 0x%08X / 0x%08X", cidr, exid));
    return *chip;
}

void SAMBA::open(const QString &port_name, const QString &application_name) {
    try {
        open_serial_port(port_, port_name);
        return;
    } catch (const SerialPortError &error) {
        if (error.reason != SerialPortError::NO_PERMISSION)
            throw SAMBAException(QString("Could not open serial port: ") + error.what());
    }
#if defined(Q_OS_LINUX)
    throw SAMBAException("No permission to open serial port, try starting " + application_name + " as root");
#elif defined(Q_OS_WIN)
    throw SAMBAException("No permission to open serial port, try starting " + application_name + " as Administrator");
#else
    throw SAMBAException("No permission to open serial port");
#endif
}

quint64 SAMBA::read_uid64() {
    write_flash_command(START_READ_UNIQUE_ID, 0);
    wait_for_flash_ready("while reading UID", 2000, false);
    const quint64 low = read_uint32(FLASH_START + 8), high = read_uint32(FLASH_START + 12);
    write_flash_command(STOP_READ_UNIQUE_ID, 0);
    wait_for_flash_ready("after reading UID");
    return high << 32 | low;
}

void SAMBA::flash(const QByteArray &firmware, const QByteArray &imu_calibration, bool lock_imu_calibration_pages,
                  bool reboot) {
    const int page_size = chip_->page_size;
    const int calibration_offset = chip_->flash_size() - IMU_CALIBRATION_FROM_END;
    const int calibration_page = calibration_offset / page_size;
    const bool has_calibration = !imu_calibration.isEmpty();
    if (firmware.isEmpty())
        throw SAMBAException("Firmware is empty");
    if (firmware.size() > (has_calibration ? calibration_page : chip_->pages) * page_size)
        throw SAMBAException("Firmware is too large for this Quorb");

    if (chip_->family == 3)
        write_uint32(EEFC_FMR, 0x600); // wait states; without them, data is lost

    progress_.reset("Unlocking flash pages", 0);
    wait_for_flash_ready("before unlocking flash pages");
    set_locks(CLEAR_LOCK_BIT, 0, chip_->pages, "while unlocking flash pages");

    progress_.reset("Erasing flash pages", 0);
    write_flash_command(ERASE_ALL, 0);
    wait_for_flash_ready("while erasing flash pages", 10000);

    const QByteArray firmware_pages = to_pages(firmware);
    write_pages(firmware_pages, 0, "Writing firmware");
    QByteArray calibration_pages;
    if (has_calibration) {
        // The calibration starts in the middle of a page, which has to be written as a whole.
        for (int offset = calibration_page * page_size; offset < calibration_offset; offset += 4)
            calibration_pages += read_word(FLASH_START + offset);
        calibration_pages = to_pages(calibration_pages + imu_calibration);
        write_pages(calibration_pages, calibration_page, "Writing IMU calibration");
    }

    progress_.reset("Locking flash pages", 0);
    const auto lock_pages = [&](int first_page, const QByteArray &pages) {
        wait_for_flash_ready("before locking flash pages");
        set_locks(SET_LOCK_BIT, first_page, pages.size() / page_size, "while locking flash pages");
    };
    lock_pages(0, firmware_pages);
    if (has_calibration && lock_imu_calibration_pages)
        lock_pages(calibration_page, calibration_pages);

    const QString error = "Verification error";
    verify_pages(firmware_pages, 0, "Verifying written firmware", has_calibration ? error + " (firmware)" : error);
    if (has_calibration)
        verify_pages(calibration_pages, calibration_page, "Verifying written IMU calibration",
                     error + " (IMU calibration)");

    set_boot_from_flash();
    if (!reboot)
        return;
    try {
        reset();
    } catch (const SAMBAException &failure) {
        throw SAMBARebootError(failure.what());
    }
}

void SAMBA::set_boot_from_flash() {
    progress_.reset("Setting Boot-from-Flash flag", 0);
    const QString message = "after setting Boot-from-Flash flag";
    for (int attempt = 0; attempt < 5; ++attempt) {
        if (attempt > 0)
            std::this_thread::sleep_for(250ms);
        write_flash_command(SET_GPNVM_BIT, 1);
        if (wait_for_flash_ready(message, 2000, true, true))
            return;
    }
    throw SAMBAException("Flash memory error " + message);
}

void SAMBA::reset() {
    constexpr quint32 KEY = 0xA5u << 24;
    progress_.reset("Triggering Quorb reset", 0);
    try {
        write_uint32(RSTC_MR, KEY | 10 << 8 | 1); // length of the external reset; allow user resets
        write_uint32(RSTC_CR, KEY | 8 | 4 | 1);   // reset external pin, peripherals and processor
    } catch (const SAMBAException &error) {
        throw SAMBAException("Write error while triggering reset", error.what());
    }
}

QByteArray SAMBA::to_pages(const QByteArray &data) const {
    const int pages = (data.size() + chip_->page_size - 1) / chip_->page_size;
    return data.leftJustified(pages * chip_->page_size, '\xFF');
}

void SAMBA::write_pages(const QByteArray &pages, int first_page, const QString &title) {
    const int page_size = chip_->page_size, count = pages.size() / page_size;
    progress_.reset(title, count);
    for (int page = 0; page < count; ++page) {
        const quint32 address = FLASH_START + (first_page + page) * page_size;
        for (int offset = 0; offset < page_size; offset += 4)
            write_word(address + offset, pages.mid(page * page_size + offset, 4));
        wait_for_flash_ready("while writing flash pages");
        write_flash_command(WRITE_PAGE, first_page + page);
        wait_for_flash_ready("while writing flash pages");
        progress_.update(page + 1);
    }
}

void SAMBA::verify_pages(const QByteArray &pages, int first_page, const QString &title, const QString &error) {
    const int page_size = chip_->page_size, count = pages.size() / page_size;
    progress_.reset(title, count);
    for (int page = 0; page < count; ++page) {
        if (read_bytes(FLASH_START + (first_page + page) * page_size, page_size) !=
            pages.mid(page * page_size, page_size))
            throw SAMBAException(error);
        progress_.update(page + 1);
    }
}

// Each lock bit covers a region of pages, and is selected by any page of the region.
void SAMBA::set_locks(int command, int first_page, int page_count, const QString &message) {
    const int region = chip_->pages_per_lock();
    for (int page = first_page / region * region; page < first_page + page_count; page += region) {
        write_flash_command(command, page);
        wait_for_flash_ready(message);
    }
}

void SAMBA::write_flash_command(int command, int argument) {
    write_uint32(EEFC_FCR, 0x5Au << 24 | quint32(argument) << 8 | quint32(command));
}

bool SAMBA::wait_for_flash_ready(const QString &message, int timeout, bool ready, bool return_on_flerr) {
    for (int poll = 0; poll < timeout; ++poll) {
        if (poll > 0)
            std::this_thread::sleep_for(1ms);
        const quint32 status = read_uint32(EEFC_FSR);
        if (status & FLOCKE)
            throw SAMBAException("Flash locking error " + message);
        if (status & FCMDE)
            throw SAMBAException("Flash command error " + message);
        if (status & FLERR && chip_->family == 4) {
            if (return_on_flerr)
                return false;
            throw SAMBAException("Flash memory error " + message);
        }
        if (bool(status & FRDY) == ready)
            return true;
    }
    throw SAMBAException("Flash timeout " + message);
}

void SAMBA::change_mode(Mode mode) {
    if (mode_ == mode)
        return;
    mode_ = Mode::unknown; // until the monitor has confirmed it
    const bool terminal = mode == Mode::terminal;
    explained("Write error during mode change", [&] { send(terminal ? "T#" : "N#"); });
    const QByteArray answer =
        explained("Read error during mode change", [&] { return terminal ? receive(INT_MAX, '>') : receive(2); });
    if (answer.isEmpty())
        throw SAMBAException("Read timeout during mode change");
    if (terminal ? !answer.endsWith('>') : answer != "\n\r")
        throw SAMBAException("Protocol error during mode change");
    mode_ = mode;
}

QByteArray SAMBA::read_word(quint32 address) {
    change_mode(Mode::normal);
    explained(at("Write error while reading from", address), [&] { send(('w' + hex(address) + ",4#").toLatin1()); });
    const QByteArray word = explained(at("Read error while reading from", address), [&] { return receive(4); });
    if (word.isEmpty())
        throw SAMBAException(at("Timeout while reading from", address));
    if (word.size() != 4)
        throw SAMBAException(at("Length error while reading from", address));
    return word;
}

void SAMBA::write_word(quint32 address, const QByteArray &word) {
    write_uint32(address, qFromLittleEndian<quint32>(word.constData()));
}

quint32 SAMBA::read_uint32(quint32 address) {
    return qFromLittleEndian<quint32>(read_word(address).constData());
}

void SAMBA::write_uint32(quint32 address, quint32 value) {
    change_mode(Mode::normal);
    explained(at("Write error while writing to", address),
              [&] { send(('W' + hex(address) + ',' + hex(value) + '#').toLatin1()); });
}

QByteArray SAMBA::read_bytes(quint32 address, int length) {
    change_mode(Mode::terminal);
    explained(at("Write error while reading from", address),
              [&] { send(('R' + hex(address) + ',' + hex(quint32(length)) + '#').toLatin1()); });
    const QByteArray answer =
        explained(at("Read error while reading from", address), [&] { return receive(length + 3); });
    if (answer.isEmpty())
        throw SAMBAException(at("Timeout while reading from", address));
    if (answer.size() != length + 3)
        throw SAMBAException(at("Length error while reading from", address));
    if (!answer.startsWith("\n\r") || !answer.endsWith('>'))
        throw SAMBAException(at("Protocol error while reading from", address));
    return answer.mid(2, length);
}

void SAMBA::write_bytes(quint32 address, const QByteArray &data) {
    change_mode(Mode::terminal);
    explained(at("Write error while writing to", address),
              [&] { send(('S' + hex(address) + ',' + hex(quint32(data.size())) + '#').toLatin1() + data); });
    const QByteArray answer = explained(at("Read error while writing to", address), [&] { return receive(3); });
    if (answer.isEmpty())
        throw SAMBAException(at("Timeout while writing to", address));
    if (answer != "\n\r>")
        throw SAMBAException(at("Protocol error while writing to", address));
}

void SAMBA::go(quint32 address) {
    change_mode(Mode::normal);
    explained(at("Write error while executing code at", address), [&] { send(('G' + hex(address) + '#').toLatin1()); });
}

void SAMBA::send(const QByteArray &data) {
    port_.clearError();
    port_.write(data);
    while (port_.bytesToWrite() > 0) {
        if (!port_.waitForBytesWritten(std::chrono::milliseconds(WRITE_TIMEOUT).count()))
            throw std::runtime_error(port_.errorString().toStdString());
    }
}

// Receives up to length bytes, or up to and including end. Returns less after a time-out.
QByteArray SAMBA::receive(int length, char end) {
    port_.clearError();
    QByteArray data;
    const QDeadlineTimer deadline(READ_TIMEOUT);
    while (data.size() < length && !(end && data.endsWith(end))) {
        if (port_.bytesAvailable() > 0) {
            data += port_.read(end ? 1 : length - data.size());
        } else if (!port_.waitForReadyRead(int(std::min<qint64>(deadline.remainingTime(), 100)))) {
            if (port_.error() != QSerialPort::TimeoutError)
                throw std::runtime_error(port_.errorString().toStdString());
            if (!chip_) // later, the board may be half written
                check_job();
            if (deadline.hasExpired())
                break;
            port_.clearError();
        }
    }
    return data;
}
