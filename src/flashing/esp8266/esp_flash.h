#pragma once

#include <vector>

#include "flashing/esp8266/qn_serial.h"
#include "flashing/flash_progress.h"

// Flashes the WIFI 2.0 extension of a Master, through the Master:
//
//     ESPFlash(master, progress).flash(firmware); // in a job
class ESPFlash {
public:
    ESPFlash(const QuorbMaster &master, FlashProgress &progress, FlashClock &clock = FlashClock::real())
        : master_(master), progress_(progress), clock_(clock) {}

    // firmware is the content of a ".zbin" file. Throws std::runtime_error with a message for the user.
    void flash(const QByteArray &firmware);

private:
    const QuorbMaster master_;
    FlashProgress &progress_;
    FlashClock &clock_;
};

struct FlashSection {
    quint32 address;
    QByteArray data;
};

// Returns the sections of a ".zbin" file, padded to whole sectors and with the flash settings of the chip.
std::vector<FlashSection> read_sections(const QByteArray &firmware);
