#include "flashing/esp8266/esp_flash.h"

#include "flashing/esp8266/cesanta_flasher.h"
#include "flashing/fatal_error.h"
#include "flashing/firmware_archive.h"

namespace {

constexpr int ESP_FLASH_SECTOR = 4096;
constexpr char ESP_IMAGE_MAGIC = '\xE9';

FlashSection to_section(const ArchiveMember &member) {
    const QString name = member.name.endsWith(".bin") ? member.name.chopped(4) : member.name;
    bool is_number;
    const qint64 address = name.toLongLong(&is_number, name.startsWith("0x", Qt::CaseInsensitive) ? 16 : 10);
    const int sectors = (member.data.size() + ESP_FLASH_SECTOR - 1) / ESP_FLASH_SECTOR;
    const QByteArray quoted = '"' + member.name.toUtf8() + '"';
    if (!is_number || address < 0 || address % ESP_FLASH_SECTOR != 0 ||
        address + qint64(sectors) * ESP_FLASH_SECTOR > qint64(1) << 32)
        throw FatalError(quoted + " in the firmware file is not a valid flash address");
    if (sectors == 0)
        throw FatalError(quoted + " in the firmware file is empty");

    FlashSection section{quint32(address), member.data.leftJustified(sectors * ESP_FLASH_SECTOR, '\xFF')};
    if (address == 0 && section.data[0] == ESP_IMAGE_MAGIC) {
        section.data[2] = 0;  // flash mode
        section.data[3] = 64; // flash size and frequency
    }
    return section;
}

} // namespace

std::vector<FlashSection> read_sections(const QByteArray &firmware) {
    std::vector<ArchiveMember> members;
    try {
        members = read_zip(firmware);
    } catch (const std::runtime_error &error) {
        throw FatalError(error.what());
    }
    std::vector<FlashSection> sections;
    for (const ArchiveMember &member : members)
        sections.push_back(to_section(member));
    return sections;
}

void ESPFlash::flash(const QByteArray &firmware) {
    const std::vector<FlashSection> sections = read_sections(firmware);
    const FlasherStub stub = read_flasher_stub();

    QNSerial port(master_, clock_);
    ESPROM rom(port);
    rom.connect();
    CesantaFlasher flasher(rom, stub);
    for (size_t i = 0; i < sections.size(); ++i) {
        const auto &[address, data] = sections[i];
        progress_.reset(QString("Writing flash section %1 of %2").arg(i + 1).arg(sections.size()), data.size() / 1024);
        flasher.flash_write(address, data, [&](int value) { progress_.update(value); });
        progress_.update(data.size() / 1024);
    }
    flasher.boot_fw();
}
