#include "simulator/flash_chip.h"

#include <algorithm>
#include <climits>
#include <stdexcept>
#include <utility>

namespace {

constexpr FlashChip::Kind KINDS[] = {
    {"SAM3S2B", 0x289A0760, 0, 512, 256, 8},
    {"SAM3S4C", 0x28A00960, 0, 1024, 256, 16},
    {"SAM4S2B", 0x289B07E1, 0, 256, 512, 16},
    {"SAM4S4C", 0x28AB09E1, 0, 512, 512, 32},
    {"SAM4S16C", 0x28AC0CE0, 0, 2048, 512, 128},
    {"SAM4E8C", 0xA3CC0CE0, 0x00120209, 1024, 512, 64},
    {"SAM4E16E", 0xA3CC0CE1, 0x00120200, 2048, 512, 128},
};

enum Address : uint32_t {
    FLASH = 0x00400000,
    RAM = 0x20000000,
    CHIPID_CIDR = 0x400E0740,
    CHIPID_EXID = 0x400E0744,
    EEFC_FMR = 0x400E0A00,
    EEFC_FCR = 0x400E0A04,
    EEFC_FSR = 0x400E0A08,
    RSTC_CR = 0x400E1400,
};

enum Status { READY = 1, COMMAND_ERROR = 2, LOCK_ERROR = 4, MEMORY_ERROR = 8 };

} // namespace

const FlashChip::Kind &FlashChip::find_kind(std::string_view name) {
    const auto kind = std::ranges::find(KINDS, name, &Kind::name);
    if (kind == std::end(KINDS))
        throw std::invalid_argument("Unknown chip \"" + std::string(name) + "\". Known chips: " + list_kinds());
    return *kind;
}

std::string FlashChip::list_kinds() {
    std::string names;
    for (const Kind &kind : KINDS)
        names += (names.empty() ? "" : ", ") + std::string(kind.name);
    return names;
}

FlashChip::FlashChip(const Kind &kind)
    : kind(kind), flash(kind.pages * kind.page_size, 0xFF), locked(kind.lock_bits), ram_(65536) {
    start();
}

void FlashChip::start() {
    latch_.assign(kind.page_size, 0xFF);
    mode_ = errors_ = 0;
    busy_ = 0;
    reading_uid_ = false;
    running_ = true;
}

uint8_t FlashChip::read_byte(uint32_t address) const {
    if (reading_uid_ && address - FLASH < 16) // the UID has 128 bits, of which the upper half differs between chips
        return address - FLASH < 8 ? 0x20 : uint8_t(uid >> (address - FLASH - 8) * 8);
    if (address - FLASH < flash.size())
        return flash[address - FLASH];
    return address - RAM < ram_.size() ? ram_[address - RAM] : 0;
}

void FlashChip::write_byte(uint32_t address, uint8_t value) {
    if (address - FLASH < flash.size())
        latch_[(address - FLASH) % kind.page_size] = value;
    else if (address - RAM < ram_.size())
        ram_[address - RAM] = value;
}

uint32_t FlashChip::read_word(uint32_t address) {
    switch (address) {
    case CHIPID_CIDR:
        return kind.cidr;
    case CHIPID_EXID:
        return kind.exid;
    case EEFC_FSR:
        return read_status();
    }
    uint32_t word = 0;
    for (int i = 0; i < 4; ++i)
        word |= uint32_t(read_byte(address + i)) << i * 8;
    return word;
}

void FlashChip::write_word(uint32_t address, uint32_t value) {
    switch (address) {
    case EEFC_FMR:
        mode_ = value;
        return;
    case EEFC_FCR:
        execute(value);
        return;
    case RSTC_CR:
        if (value >> 24 == 0xA5 && value & 1) {
            ++resets;
            running_ = false;
        }
        return;
    }
    for (int i = 0; i < 4; ++i)
        write_byte(address + i, uint8_t(value >> i * 8));
}

uint32_t FlashChip::read_status() {
    if (busy_ > 0) {
        --busy_;
        return 0;
    }
    return std::exchange(errors_, 0) | (reading_uid_ ? 0 : READY);
}

void FlashChip::execute(uint32_t register_value) {
    const auto command = Command(register_value & 0xFF);
    const uint32_t argument = register_value >> 8 & 0xFFFF;
    commands.push_back(command);
    if (register_value >> 24 != 0x5A || busy_ > 0 || argument >= kind.pages ||
        reading_uid_ != (command == STOP_READING_UID)) {
        errors_ |= COMMAND_ERROR;
        return;
    }
    busy_ = faults.never_ready_after == command ? INT_MAX : 1;
    switch (command) {
    case WRITE_PAGE:
        write_page(argument);
        break;
    case ERASE_ALL:
        if (std::ranges::find(locked, true) != locked.end())
            errors_ |= LOCK_ERROR;
        else
            std::ranges::fill(flash, 0xFF);
        break;
    case SET_LOCK:
    case CLEAR_LOCK:
        set_lock(argument, command == SET_LOCK);
        break;
    case SET_GPNVM:
        if (faults.gpnvm_errors > 0) {
            --faults.gpnvm_errors;
            errors_ |= MEMORY_ERROR;
        } else {
            gpnvm |= 1u << argument;
        }
        break;
    case START_READING_UID:
    case STOP_READING_UID:
        reading_uid_ = command == START_READING_UID;
        break;
    default:
        errors_ |= COMMAND_ERROR;
    }
    if (faults.loses_power_after == command)
        running_ = false;
}

void FlashChip::write_page(uint32_t page) {
    if (locked[page * kind.lock_bits / kind.pages]) {
        errors_ |= LOCK_ERROR;
        return;
    }
    // SAM3 chips lose data unless the flash is configured for six wait states.
    const bool too_fast = kind.name.starts_with("SAM3") && (mode_ >> 8 & 0xF) != 6;
    for (uint32_t i = too_fast ? 4 : 0; i < kind.page_size; ++i) {
        const size_t offset = page * kind.page_size + i;
        if (faults.dead_byte != offset)
            flash[offset] &= latch_[i]; // only erasing sets bits
    }
    std::ranges::fill(latch_, 0xFF);
}

void FlashChip::set_lock(uint32_t page, bool lock) {
    const uint32_t region = page * kind.lock_bits / kind.pages;
    if (lock || region > 0 || !faults.broken_lock)
        locked[region] = lock;
}
