#pragma once

#include <functional>

#include "flashing/esp8266/esp_rom.h"

// Talks to the flasher stub, which it starts.
class CesantaFlasher {
public:
    CesantaFlasher(ESPROM &rom, const FlasherStub &stub);

    // Address and size are multiples of 4096. Progress is told in units of 1024 bytes.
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
