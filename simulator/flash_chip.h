#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The microcontroller of a main board as its boot monitor sees it: identity, memory, flash controller, reset.
class FlashChip {
public:
    struct Kind {
        std::string_view name;
        uint32_t cidr, exid; // identity registers
        uint32_t pages, page_size, lock_bits;
    };
    static const Kind &find_kind(std::string_view name); // "SAM4S4C"; throws if unknown
    static std::string list_kinds();

    enum Command {
        WRITE_PAGE = 1,
        ERASE_ALL = 5,
        SET_LOCK = 8,
        CLEAR_LOCK = 9,
        SET_GPNVM = 11,
        START_READING_UID = 14,
        STOP_READING_UID = 15,
    };

    struct Faults {
        std::optional<Command> never_ready_after;
        std::optional<Command> loses_power_after;
        std::optional<size_t> dead_byte; // flash offset of a byte that can't be written
        int gpnvm_errors = 0;            // number of attempts to set a GPNVM bit that fail
        bool broken_lock = false;        // the first lock bit can't be cleared
        bool silent = false;             // the monitor accepts input, but never answers
    };

    explicit FlashChip(const Kind &kind);

    uint32_t read_word(uint32_t address);
    void write_word(uint32_t address, uint32_t value);
    uint8_t read_byte(uint32_t address) const;
    void write_byte(uint32_t address, uint8_t value);

    // Starts the boot monitor. A reset or a power loss stops it.
    void start();
    bool is_running() const { return running_; }

    const Kind kind;
    std::vector<uint8_t> flash;
    std::vector<bool> locked; // by region
    uint32_t gpnvm = 0;       // bit 1: boots from flash
    uint64_t uid = 0x0123456789ABCDEF;
    std::vector<Command> commands; // received by the flash controller
    int resets = 0;
    Faults faults;

private:
    uint32_t read_status();
    void execute(uint32_t register_value);
    void write_page(uint32_t page);
    void set_lock(uint32_t page, bool lock);

    std::vector<uint8_t> ram_, latch_;
    uint32_t mode_ = 0, errors_ = 0;
    int busy_ = 0; // number of status reads until it is ready
    bool reading_uid_ = false, running_ = true;
};
