#pragma once

#include <vector>

#include "flashing/esp8266/qn_serial.h"
#include "flashing/flash_progress.h"

// Gives the WIFI 2.0 extension of a Master new firmware, through the Master:
//
//     ESPFlash(master, progress).flash(firmware); // in a job
class ESPFlash {
public:
    ESPFlash(const QuorbMaster &master, FlashProgress &progress, FlashClock &clock = FlashClock::real())
        : master_(master), progress_(progress), clock_(clock) {}

    // Takes a ".zbin" file. Throws std::runtime_error, with a text for the user.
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

// What a ".zbin" file puts where, as it is written: in whole sectors, with the settings for the chip that is used.
std::vector<FlashSection> read_sections(const QByteArray &firmware);
