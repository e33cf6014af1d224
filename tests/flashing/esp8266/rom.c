// The parts of an ESP8266's ROM that flashing needs, for QEMU: the loader, and the functions that programs call. The
// serial line is the host's standard input and output, the flash memory is the file "flash".

#include "slip.h"

enum { EXIT = 1, READ = 3, WRITE = 4, OPEN = 5, SEEK = 19, SELECT = 29 }; // system calls of the host
enum { READ_AND_WRITE = 2, IS_READABLE = 1 };
enum { FLASH_SIZE = 4 << 20, SECTOR = 4096, PAGE = 256 };
enum { MEM_BEGIN = 5, MEM_END = 6, MEM_DATA = 7, SYNC = 8 };

int call_host(int function, int a, int b, int c);

static int flash, is_attached, is_unlocked;

void rom_software_reboot(void) {
    call_host(EXIT, 0, 0, 0);
}

void ets_delay_us(uint32_t time) {
    (void)time;
}

int uart_rx_one_char(uint8_t *byte) {
    static const uint32_t TIMEOUT[2] = {0, 1000}; // seconds and microseconds
    return call_host(SELECT, 0, IS_READABLE, (int)TIMEOUT) != 1 || call_host(READ, 0, (int)byte, 1) != 1;
}

void uart_tx_one_char(uint8_t byte) {
    call_host(WRITE, 1, (int)&byte, 1);
}

void SelectSpiFunction(void) {}

void spi_flash_attach(void) {
    is_attached = 1;
}

int SPIParamCfg(uint32_t id, uint32_t size, uint32_t block, uint32_t sector, uint32_t page) {
    (void)id;
    return size < FLASH_SIZE || block != 65536 || sector != SECTOR || page != PAGE;
}

int SPIUnlock(void) {
    is_unlocked = is_attached;
    return !is_unlocked;
}

// On the chip, bytes that arrive during a flash operation are lost. Here, the operation fails if there are any.
static int is_line_silent(void) {
    uint8_t byte;
    return uart_rx_one_char(&byte) != 0;
}

static int seek(uint32_t address, uint32_t size) {
    return address <= FLASH_SIZE && size <= FLASH_SIZE - address && address % 4 == 0 && size % 4 == 0 &&
           call_host(SEEK, flash, (int)address, 0) == (int)address;
}

int SPIRead(uint32_t address, uint32_t *data, uint32_t size) {
    return !is_attached || !seek(address, size) || call_host(READ, flash, (int)data, (int)size) != (int)size;
}

int SPIEraseSector(uint32_t sector) {
    static uint32_t erased[SECTOR / 4];
    for (int i = 0; i < SECTOR / 4; ++i)
        erased[i] = 0xFFFFFFFF;
    return !is_unlocked || !seek(sector * SECTOR, SECTOR) || call_host(WRITE, flash, (int)erased, SECTOR) != SECTOR ||
           !is_line_silent();
}

// Clears bits, but never sets any.
int SPIWrite(uint32_t address, const uint32_t *data, uint32_t size) {
    for (uint32_t i = 0; i < size; i += PAGE) {
        uint32_t page[PAGE / 4];
        if (!is_unlocked || SPIRead(address + i, page, PAGE) != 0)
            return 1;
        for (int j = 0; j < PAGE / 4; ++j)
            page[j] &= data[i / 4 + j];
        if (!seek(address + i, PAGE) || call_host(WRITE, flash, (int)page, PAGE) != PAGE)
            return 1;
    }
    return !is_line_silent();
}

static uint8_t load(const uint32_t *request, const uint32_t *begin) {
    const uint8_t *bytes = (const uint8_t *)(request + 6);
    uint32_t checksum = 0xEF;
    for (uint32_t i = 0; i < request[2]; ++i) {
        checksum ^= bytes[i];
        ((uint8_t *)begin[3])[i] = bytes[i];
    }
    return checksum != request[1] || request[2] != begin[0];
}

void run_loader(void) {
    static uint32_t request[2048], begin[4]; // begin: size, blocks, size of a block, address
    static uint8_t response[10] = {1, 0, 2};
    flash = call_host(OPEN, (int)"flash", READ_AND_WRITE, 0);
    uart_tx_one_char('\n'); // instead of the chip's boot message
    for (;;) {
        receive_packet(request, sizeof request);
        const uint8_t command = (uint8_t)(request[0] >> 8);
        response[1] = command;
        response[8] = 0;
        if (command == MEM_BEGIN) {
            for (int i = 0; i < 4; ++i)
                begin[i] = request[2 + i];
        } else if (command == MEM_DATA) {
            response[8] = load(request, begin);
        }
        for (int i = 0; i < (command == SYNC ? 8 : 1); ++i)
            send_packet(response, sizeof response);
        if (command == MEM_END)
            ((void (*)(void))request[3])();
    }
}
