#pragma once

#include "simulator/event_loop.h"
#include "simulator/flash_chip.h"

// A main board in its bootloader: the boot monitor of its chip, on a pseudo-terminal instead of a serial port.
//
//     SambaBoard board(FlashChip::find_kind("SAM4S4C"));
//     flash(board.port(), firmware);
//     EXPECT_EQ(board.use([](FlashChip &chip) { return chip.flash; }), firmware);
class SambaBoard {
public:
    // Effect of a reset: the board leaves its bootloader and the port disappears, or it returns at the same port.
    enum class Reset { leaves, returns };

    explicit SambaBoard(const FlashChip::Kind &kind, Reset reset = Reset::leaves);
    ~SambaBoard();

    std::string port(); // "/dev/pts/7"; empty if unplugged or out of the bootloader
    void unplug();
    void plug_in(); // restarts the bootloader, with the flash unchanged; the port may differ

    // Calls f, which may inspect and change the chip, between two commands.
    template <class F> auto use(F f) {
        return loop_.run([&] { return f(chip_); });
    }

private:
    struct Line;

    void hang_up();
    void read(const std::shared_ptr<Line> &line);
    void write(const std::shared_ptr<Line> &line);
    void answer(const std::string &text);
    void take(char character);
    void execute();

    EventLoop loop_;
    FlashChip chip_;
    const Reset reset_;
    std::shared_ptr<Line> line_;

    bool terminal_mode_ = false;
    char command_ = 0;
    uint32_t address_ = 0, number_ = 0;
    uint32_t block_left_ = 0; // bytes still to be received for address_
};
