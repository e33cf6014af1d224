#include "simulator/samba_board.h"

#include <array>
#include <utility>

#define ASIO_STANDALONE
#include <asio/io_context.hpp>
#include <asio/posix/stream_descriptor.hpp>
#include <asio/write.hpp>

#include "simulator/pseudo_serial_port.h"

struct SambaBoard::Line {
    explicit Line(asio::io_context &context) : monitor(context, port.far_end()) {}

    const PseudoSerialPort port;
    asio::posix::stream_descriptor monitor;
    std::array<char, 4096> input;
    std::string output, sending;
};

SambaBoard::SambaBoard(const FlashChip::Kind &kind, Reset reset) : chip_(kind), reset_(reset) {
    plug_in();
}

SambaBoard::~SambaBoard() {
    loop_.stop();
}

std::string SambaBoard::port() {
    return loop_.run([this] { return line_ ? line_->port.path() : ""; });
}

void SambaBoard::unplug() {
    loop_.run([this] { hang_up(); });
}

void SambaBoard::plug_in() {
    loop_.run([this] {
        hang_up();
        chip_.start();
        terminal_mode_ = false;
        command_ = 0;
        block_left_ = 0;
        line_ = std::make_shared<Line>(loop_.context());
        read(line_);
    });
}

void SambaBoard::hang_up() {
    if (line_)
        line_->monitor.close();
    line_.reset();
}

void SambaBoard::read(const std::shared_ptr<Line> &line) {
    line->monitor.async_read_some(asio::buffer(line->input), [this, line](asio::error_code error, size_t size) {
        for (size_t i = 0; i < size && line == line_; ++i)
            take(line->input[i]);
        if (!error && line == line_)
            read(line);
    });
}

void SambaBoard::write(const std::shared_ptr<Line> &line) {
    if (!line->sending.empty() || line->output.empty())
        return;
    line->sending.swap(line->output);
    asio::async_write(line->monitor, asio::buffer(line->sending), [this, line](asio::error_code error, size_t) {
        line->sending.clear();
        if (!error)
            write(line);
    });
}

void SambaBoard::answer(const std::string &text) {
    line_->output += text;
    write(line_);
}

void SambaBoard::take(char character) {
    if (chip_.faults.silent)
        return;
    if (block_left_ > 0) {
        chip_.write_byte(address_++, uint8_t(character));
        if (--block_left_ == 0 && terminal_mode_)
            answer("\n\r>");
    } else if (character == '#') {
        execute();
    } else if (character == ',') {
        address_ = std::exchange(number_, 0);
    } else if (character >= '0' && character <= '9') {
        number_ = number_ * 16 + uint32_t(character - '0');
    } else if (character >= 'A' && character <= 'F') {
        number_ = number_ * 16 + uint32_t(character - 'A' + 10);
    } else {
        command_ = character;
        number_ = 0;
    }
}

// In terminal mode, which is meant for people, every answer is text and ends with a prompt.
void SambaBoard::execute() {
    std::string data;
    switch (command_) {
    case 'T':
    case 'N':
        terminal_mode_ = command_ == 'T';
        data = terminal_mode_ ? "" : "\n\r";
        break;
    case 'w': {
        const uint32_t word = chip_.read_word(address_);
        char text[16];
        std::snprintf(text, sizeof text, "0x%08X\n\r", word);
        data = terminal_mode_ ? text : std::string(reinterpret_cast<const char *>(&word), sizeof word);
        break;
    }
    case 'W':
        chip_.write_word(address_, number_);
        break;
    case 'R':
        for (uint32_t i = 0; i < number_; ++i)
            data += char(chip_.read_byte(address_ + i));
        break;
    case 'S':
        block_left_ = number_;
        return;
    case 'G':
        break;
    }
    answer(terminal_mode_ ? "\n\r" + data + ">" : data);

    if (chip_.is_running())
        return;
    if (reset_ == Reset::returns)
        chip_.start();
    else
        hang_up();
}
