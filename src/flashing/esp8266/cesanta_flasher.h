#pragma once

#include <functional>

#include "flashing/esp8266/esp_rom.h"

// Starts the flasher stub and communicates with it.
class CesantaFlasher {
public:
    CesantaFlasher(ESPROM &rom, const FlasherStub &stub);

    // address and the size of data must be multiples of 4096. progress gets the number of 1024-byte blocks written.
    void flash_write(quint32 address, const QByteArray &data, const std::function<void(int)> &progress);
    void boot_fw();

private:
    enum Command {
        CMD_FLASH_WRITE = 1,
        CMD_FLASH_READ = 2,
        CMD_FLASH_DIGEST = 3,
        CMD_FLASH_ERASE_CHIP = 5,
        CMD_BOOT_FW = 6,
    };

    void start(Command command);
    void check_status(const char *failure);

    ESPROM &rom_;
};
