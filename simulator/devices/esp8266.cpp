#include "simulator/devices/esp8266.h"

#include <numeric>

#include <QCryptographicHash>

namespace {

enum LoaderCommand { MEM_BEGIN = 5, MEM_END = 6, MEM_DATA = 7, SYNC = 8 };
enum FlasherCommand { FLASH_WRITE = 1, BOOT_FIRMWARE = 6 };

constexpr uint8_t END = 0xC0, ESCAPE = 0xDB, ESCAPED_END = 0xDC, ESCAPED_ESCAPE = 0xDD;
constexpr size_t BLOCK = 1024, BUFFER = 5 * BLOCK;
const Bytes OK = {0}, FAILED = {1};

uint32_t get_word(const Bytes &data, size_t index) {
    uint32_t word = 0;
    for (size_t i = 0; i < 4; ++i)
        word |= uint32_t(data.at(4 * index + i)) << 8 * i;
    return word;
}

Bytes to_bytes(uint32_t word) {
    return {uint8_t(word), uint8_t(word >> 8), uint8_t(word >> 16), uint8_t(word >> 24)};
}

} // namespace

void Esp8266::start_loader() {
    Bytes flash = std::move(flash_);
    *this = Esp8266(fault_);
    flash_ = std::move(flash);
    flash_.resize(FLASH_SIZE, 0xFF);
    state_ = LOADER;
}

void Esp8266::receive(std::span<const uint8_t> data) {
    if (state_ == FIRMWARE || fault_ == SILENT)
        return;
    for (const uint8_t byte : data) {
        if (state_ != WRITING)
            decode(byte);
        else if (unwritten_.size() < BUFFER) // what exceeds the buffer is lost
            unwritten_.push_back(byte);
    }
}

Bytes Esp8266::send(size_t size) {
    // The flash memory is slower than the serial line: a block is written only when the client reads.
    if (output_.empty() && state_ == WRITING && unwritten_.size() >= BLOCK)
        write_block();
    const auto end = output_.begin() + std::ptrdiff_t(std::min(size, output_.size()));
    const Bytes data(output_.begin(), end);
    output_.erase(output_.begin(), end);
    return data;
}

void Esp8266::decode(uint8_t byte) {
    if (byte == END) {
        if (!packet_.empty())
            handle(std::exchange(packet_, {}));
    } else if (std::exchange(escaped_, byte == ESCAPE)) {
        packet_.push_back(byte == ESCAPED_END ? END : ESCAPE);
    } else if (byte != ESCAPE) {
        packet_.push_back(byte);
    }
}

void Esp8266::handle(const Bytes &packet) {
    if (state_ == LOADER) {
        if (packet.size() >= 8 && packet[0] == 0 && packet.size() == 8u + packet[2] + 256 * packet[3])
            execute(packet[1], Bytes(packet.begin() + 8, packet.end()), get_word(packet, 1));
    } else if (state_ == WRITE_COMMAND) {
        begin_writing(packet);
    } else if (packet == Bytes{FLASH_WRITE}) {
        state_ = WRITE_COMMAND;
    } else if (packet == Bytes{BOOT_FIRMWARE}) {
        send_packet(OK);
        state_ = FIRMWARE;
    } else {
        send_packet(FAILED);
    }
}

void Esp8266::execute(int command, const Bytes &data, uint32_t checksum) {
    const auto answer = [&](bool success) { send_packet({1, uint8_t(command), 2, 0, 0, 0, 0, 0, !success, 0}); };
    switch (command) {
    case SYNC:
        for (int i = 0; i < 8; ++i)
            answer(true);
        break;
    case MEM_BEGIN:
        load_size_ = get_word(data, 0);
        load_address_ = get_word(data, 3);
        answer(get_word(data, 1) == 1 && get_word(data, 2) == load_size_);
        break;
    case MEM_DATA:
        answer(load(data, checksum));
        break;
    case MEM_END:
        answer(true);
        if (get_word(data, 0) == 0) {
            state_ = FLASHER;
            send_packet({'O', 'H', 'A', 'I'});
        }
        break;
    default:
        answer(false);
    }
}

bool Esp8266::load(const Bytes &data, uint32_t checksum) {
    const Bytes block(data.begin() + std::min<ptrdiff_t>(16, std::ssize(data)), data.end());
    memory_[load_address_] = block;
    return block.size() == load_size_ && get_word(data, 0) == load_size_ && get_word(data, 1) == 0 &&
           checksum == std::accumulate(block.begin(), block.end(), 0xEFu, std::bit_xor<>());
}

void Esp8266::begin_writing(const Bytes &parameters) {
    write_begin_ = get_word(parameters, 0);
    write_size_ = get_word(parameters, 1);
    written_ = 0;
    const bool fits = write_begin_ % SECTOR == 0 && write_size_ % SECTOR == 0 && write_begin_ <= FLASH_SIZE &&
                      write_size_ <= FLASH_SIZE - write_begin_;
    state_ = fits && fault_ != REFUSES_TO_WRITE ? WRITING : FLASHER;
    if (state_ != WRITING)
        return send_packet(FAILED);
    if (get_word(parameters, 2) == 1)
        std::fill_n(flash_.begin() + write_begin_, write_size_, uint8_t(0xFF));
    send_packet(to_bytes(written_));
}

void Esp8266::write_block() {
    if (fault_ == STOPS_WRITING)
        return send_packet(to_bytes(written_));
    for (size_t i = 0; i < BLOCK; ++i)
        flash_[write_begin_ + written_++] &= unwritten_[i]; // only erasing sets bits
    unwritten_.erase(unwritten_.begin(), unwritten_.begin() + BLOCK);
    send_packet(to_bytes(written_));
    if (written_ < write_size_)
        return;

    const auto *begin = reinterpret_cast<const char *>(&flash_[write_begin_]);
    QByteArray digest = QCryptographicHash::hash(QByteArray(begin, int(write_size_)), QCryptographicHash::Md5);
    if (fault_ == WRONG_DIGEST)
        digest[0] = char(digest[0] ^ 1);
    send_packet(Bytes(digest.begin(), digest.end()));
    send_packet(OK);
    state_ = FLASHER;
}

void Esp8266::send_packet(const Bytes &packet) {
    output_.push_back(END);
    for (const uint8_t byte : packet) {
        if (byte == END || byte == ESCAPE)
            output_.insert(output_.end(), {ESCAPE, byte == END ? ESCAPED_END : ESCAPED_ESCAPE});
        else
            output_.push_back(byte);
    }
    output_.push_back(END);
}

void equip_esp8266(SimulatedDevice &master, std::shared_ptr<Esp8266> chip) {
    master.answer("start_wifi2_bootloader", [chip] {
        chip->start_loader();
        return 0;
    });
    master.answer("write_wifi2_serial_port", [chip](const json &written) {
        const Bytes data = written["data"];
        chip->receive(std::span(data).first(std::min(data.size(), written["length"].get<size_t>())));
        return 0;
    });
    master.answer("read_wifi2_serial_port", [chip](size_t size) {
        const Bytes data = chip->send(std::min<size_t>(size, 60));
        return json{{"data", data}, {"result", data.size()}};
    });
}

static const Behaviour wifi2_chip("master",
                                  [](SimulatedDevice &device) { equip_esp8266(device, std::make_shared<Esp8266>()); });
