#pragma once

#include "simulator/event_loop.h"
#include "simulator/flash_chip.h"

// A main board in its bootloader: the boot monitor of its chip, at a pseudo-terminal in place of a serial port.
//
//     SambaBoard board(FlashChip::find_kind("SAM4S4C"));
//     flash(board.port(), firmware);
//     EXPECT_EQ(board.use([](FlashChip &chip) { return chip.flash; }), firmware);
class SambaBoard {
public:
    // What a reset does: the board leaves its bootloader, and the port is gone; or it comes back at the same port.
    enum class Reset { leaves, returns };

    explicit SambaBoard(const FlashChip::Kind &kind, Reset reset = Reset::leaves);
    ~SambaBoard();

    std::string port(); // "/dev/pts/7"; empty when the board has left
    void unplug();
    void plug_in(); // once more in its bootloader, with the flash as it was. The port may be another one

    // Looks at the chip, or changes it, between two commands.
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
    uint32_t block_left_ = 0; // bytes that are still to come for address_
};
