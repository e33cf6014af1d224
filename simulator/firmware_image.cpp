#include "simulator/firmware_image.h"

#include <algorithm>

#include <QByteArray>

namespace {

// Header: two bytes for the device, three for the version and two for the sizes. The checksum is at the end.
constexpr size_t HEAD = 7, CHECKSUM = 2;
constexpr uint8_t MAGIC_NUMBER[] = {0x78, 0x56, 0x34, 0x12};

uint16_t checksum(const Bytes &image) {
    return qChecksum(reinterpret_cast<const char *>(image.data()), uint(image.size() - CHECKSUM));
}

} // namespace

Bytes FirmwareImage::make() const {
    Bytes image(pages * PAGE);
    const size_t program = std::min(program_pages * PAGE, image.size() - 16);
    for (size_t i = HEAD; i < program; ++i)
        image[i] = uint8_t(i * 37 + version[2]);
    std::ranges::copy(std::initializer_list<uint8_t>{uint8_t(identifier), uint8_t(identifier >> 8), version[0],
                                                     version[1], version[2], pages, program_pages},
                      image.begin());
    std::ranges::copy(MAGIC_NUMBER, image.begin() + std::ptrdiff_t(program - sizeof MAGIC_NUMBER));
    const uint16_t sum = checksum(image);
    image[image.size() - 2] = uint8_t(sum);
    image[image.size() - 1] = uint8_t(sum >> 8);
    return image;
}

std::optional<FirmwareImage> FirmwareImage::read(const Bytes &memory) {
    if (memory.size() < HEAD)
        return {};
    return FirmwareImage{memory[0] | memory[1] << 8, {memory[2], memory[3], memory[4]}, memory[5], memory[6]};
}

FirmwareImage::Fault FirmwareImage::check(const Bytes &memory, int identifier) {
    const auto head = read(memory);
    if (!head || head->identifier != identifier)
        return OTHER_DEVICE;
    if (head->pages == 0 || memory.size() < head->pages * PAGE)
        return WRONG_LENGTH;
    const Bytes image(memory.begin(), memory.begin() + std::ptrdiff_t(head->pages * PAGE));
    if (std::ranges::search(image, MAGIC_NUMBER).empty())
        return NO_MAGIC_NUMBER;
    return checksum(image) == (image[image.size() - 2] | image[image.size() - 1] << 8) ? NONE : CRC_MISMATCH;
}
