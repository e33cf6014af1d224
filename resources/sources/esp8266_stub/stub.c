// Runs in the RAM of an ESP8266 and writes data from the serial line to its flash memory. The loader in the chip's ROM
// receives and starts it. make_stub turns it into the file that the flasher loads.

#include "slip.h"

enum { FLASH_WRITE = 1, BOOT_FIRMWARE = 6 }; // commands
enum { DONE, CANNOT_ERASE, CANNOT_WRITE, CANNOT_READ, CANNOT_UNLOCK, UNKNOWN_COMMAND };
enum { BLOCK = 1024, SECTOR = 4096 };

// The flasher sends this many bytes, then waits until they are confirmed. So nothing arrives during flash operations,
// when the serial line's small buffer isn't emptied.
enum { WINDOW = 5 * BLOCK };

// Functions in the chip's ROM. The flash functions return 0 on success.
void SelectSpiFunction(int pins); // 0 for the usual ones
void spi_flash_attach(int pins);
int SPIParamCfg(uint32_t id, uint32_t size, uint32_t block, uint32_t sector, uint32_t page, uint32_t status_mask);
int SPIUnlock(void);
int SPIEraseSector(uint32_t sector);
int SPIWrite(uint32_t address, const uint32_t *data, uint32_t size);
int SPIRead(uint32_t address, uint32_t *data, uint32_t size);
void ets_delay_us(uint32_t time);
void rom_software_reboot(void);

static uint32_t window[WINDOW / 4];

static const uint32_t MD5_SINES[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391,
};
static const uint8_t MD5_SHIFTS[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

static void add_to_digest(uint32_t digest[4], const uint32_t words[16]) {
    uint32_t a = digest[0], b = digest[1], c = digest[2], d = digest[3];
    for (uint32_t i = 0; i < 64; ++i) {
        const uint32_t round = i / 16;
        uint32_t mix, word;
        if (round == 0) {
            mix = (b & c) | (~b & d);
            word = i;
        } else if (round == 1) {
            mix = (d & b) | (~d & c);
            word = 5 * i + 1;
        } else if (round == 2) {
            mix = b ^ c ^ d;
            word = 3 * i + 5;
        } else {
            mix = c ^ (b | ~d);
            word = 7 * i;
        }
        const uint32_t sum = a + mix + MD5_SINES[i] + words[word % 16], shift = MD5_SHIFTS[round][i % 4];
        a = d;
        d = c;
        c = b;
        b += sum << shift | sum >> (32 - shift);
    }
    digest[0] += a;
    digest[1] += b;
    digest[2] += c;
    digest[3] += d;
}

// Adds the data to the digest as it is read back from the flash memory.
static int write_block(uint32_t address, uint32_t *data, int erase, uint32_t digest[4]) {
    if (erase && address % SECTOR == 0 && SPIEraseSector(address / SECTOR) != 0)
        return CANNOT_ERASE;
    if (SPIWrite(address, data, BLOCK) != 0)
        return CANNOT_WRITE;
    if (SPIRead(address, data, BLOCK) != 0)
        return CANNOT_READ;
    for (uint32_t i = 0; i < BLOCK / 4; i += 16)
        add_to_digest(digest, data + i);
    return DONE;
}

// address and size have to be multiples of SECTOR.
static int write_flash(uint32_t address, uint32_t size, int erase) {
    uint32_t digest[4] = {0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476};
    uint32_t written = 0;
    if (SPIUnlock() != 0)
        return CANNOT_UNLOCK;
    send_packet(&written, sizeof written);
    while (written < size) {
        const uint32_t received = size - written < WINDOW ? size - written : WINDOW;
        for (uint32_t i = 0; i < received; ++i)
            ((uint8_t *)window)[i] = receive_byte();
        for (uint32_t i = 0; i < received; i += BLOCK) {
            const int status = write_block(address + written + i, window + i / 4, erase, digest);
            if (status != DONE)
                return status;
        }
        for (const uint32_t end = written + received; written < end;) {
            written += BLOCK;
            send_packet(&written, sizeof written);
        }
    }

    static uint32_t padding[16] = {0x80}; // last block of the digest, with the size in bits
    padding[14] = size << 3;
    padding[15] = size >> 29;
    add_to_digest(digest, padding);
    send_packet(digest, sizeof digest);
    return DONE;
}

void run(void) {
    SelectSpiFunction(0);
    spi_flash_attach(0);
    SPIParamCfg(0, 16 << 20, 64 << 10, SECTOR, 256, 0xFFFF);

    send_packet("OHAI", 4);
    for (;;) {
        uint32_t parameters[3];
        uint8_t status = UNKNOWN_COMMAND, command;
        receive_packet(&command, sizeof command);
        if (command == FLASH_WRITE) {
            receive_packet(parameters, sizeof parameters);
            status = write_flash(parameters[0], parameters[1], parameters[2] == 1);
        } else if (command == BOOT_FIRMWARE) {
            status = DONE;
        }
        send_packet(&status, sizeof status);
        if (command == BOOT_FIRMWARE) {
            ets_delay_us(10000); // until the packet has been sent
            rom_software_reboot();
        }
    }
}
