#include <deque>
#include <span>

#include "simulator/devices/surroundings.h"

namespace {

constexpr uint64_t THERMOMETER = 0x28; // family code
constexpr int READ_SCRATCHPAD = 0xbe;

// bytes begins with the lowest byte.
uint8_t get_crc(std::span<const uint8_t> bytes) {
    uint8_t crc = 0;
    for (uint8_t byte : bytes) {
        for (int bit = 0; bit < 8; ++bit, byte >>= 1)
            crc = uint8_t(crc >> 1 ^ ((crc ^ byte) & 1 ? 0x8c : 0));
    }
    return crc;
}

uint64_t make_identifier(uint64_t id) {
    const uint64_t rest = id << 8 | THERMOMETER;
    std::array<uint8_t, 7> bytes;
    for (size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = uint8_t(rest >> 8 * i);
    return uint64_t(get_crc(bytes)) << 56 | rest;
}

} // namespace

// Nine thermometers on a cable. READ_SCRATCHPAD makes one of them send its data, which begins with the temperature in
// 1/16 °C, lower byte first.
static const Behaviour one_wire("one_wire", [](SimulatedDevice &device) {
    device.live("search_bus", [] {
        json identifiers;
        for (uint64_t i = 0; i < 9; ++i)
            identifiers.push_back(make_identifier(0x0416'50ff'1a00 + 0x35 * i));
        return identifiers;
    });

    auto sent = std::make_shared<std::deque<uint8_t>>(); // by a thermometer, but not yet read
    device.on("reset_bus", [sent] { sent->clear(); });
    device.on("write_command", [&device, sent](const json &request) {
        sent->clear();
        if (request["command"] != READ_SCRATCHPAD)
            return;
        const auto temperature = uint16_t(std::lround(16 * get_room_temperature(device)));
        std::array<uint8_t, 9> scratchpad = {
            uint8_t(temperature), uint8_t(temperature >> 8), 75, 70, 0x7f, 0xff, 0, 16};
        scratchpad[8] = get_crc(std::span(scratchpad).first(8));
        sent->assign(scratchpad.begin(), scratchpad.end());
    });
    device.live("read", [sent] {
        uint8_t data = 0xff; // no device pulls the line low
        if (!sent->empty()) {
            data = sent->front();
            sent->pop_front();
        }
        return json{{"data", data}, {"status", 0}};
    });
});
