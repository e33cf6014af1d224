#include "simulator/oxa/extensions.h"

#include <fstream>

namespace simulated_oxa {

namespace {

// The kind of an extension follows from the size of its image.
constexpr size_t RS485_SIZE = 2 + 512, ETHERNET_SIZE = 2 + 6;

uint32_t read_number(const Bytes &image, size_t offset) {
    return image[offset] | image[offset + 1] << 8 | image[offset + 2] << 16 | uint32_t(image[offset + 3]) << 24;
}

std::string describe_rs485(const Bytes &image) {
    constexpr size_t SLAVES = 2 + 100, SLAVES_END = 2 + 400, SPEED = 2 + 400, PARITY = 2 + 404, STOP_BITS = 2 + 405;
    std::string slaves;
    for (size_t offset = SLAVES; offset < SLAVES_END && read_number(image, offset) != 0; offset += 4)
        slaves += (slaves.empty() ? "" : ", ") + std::to_string(read_number(image, offset));
    return "type = 2\naddress = 0\nbaudrate = " + std::to_string(read_number(image, SPEED)) +
           "\nparity = " + char(image[PARITY]) + "\nstopbits = " + std::to_string(image[STOP_BITS]) +
           "\nslave_address = " + slaves + "\n";
}

std::string describe_ethernet(const Bytes &image) {
    std::string address;
    for (size_t i = 2; i < ETHERNET_SIZE; ++i) {
        char byte[4];
        std::snprintf(byte, sizeof byte, "%s%02X", i == 2 ? "" : ":", image[i]);
        address += byte;
    }
    return "type = 4\nmac = " + address + "\n";
}

} // namespace

void write_extensions(Files &files) {
    for (const std::string position : {"0", "1"}) {
        const fs::path source = files.find("/tmp/new_eeprom_extension_" + position + ".conf");
        std::ifstream file(source, std::ios::binary);
        const Bytes image(std::istreambuf_iterator<char>(file), {});
        fs::remove(source);
        const std::string target = "/tmp/extension_position_" + position + ".conf";
        if (image.size() == RS485_SIZE)
            files.put(target, describe_rs485(image), 0644);
        else if (image.size() == ETHERNET_SIZE)
            files.put(target, describe_ethernet(image), 0644);
    }
}

} // namespace simulated_oxa
