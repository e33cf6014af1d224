#include "simulator/behaviour.h"
#include "simulator/firmware_image.h"

namespace {

constexpr int BOOTLOADER = 0, FIRMWARE = 1; // modes of a module with a co-processor

// Firmware arrives in packets. Each is written to the address that was set before.
void equip_memory(SimulatedDevice &device, bool (*takes_firmware)(SimulatedDevice &)) {
    auto pointer = std::make_shared<size_t>(0);
    device.answer("set_write_firmware_pointer", [pointer](size_t place) { *pointer = place; });
    device.answer("write_firmware", [&device, pointer, takes_firmware](const json &data) {
        if (!takes_firmware(device))
            return 1;
        device.write_flash(*pointer, data);
        return 0;
    });
}

void equip_module(SimulatedDevice &device) {
    equip_memory(device, [](SimulatedDevice &module) { return module.get("get_bootloader_mode") == BOOTLOADER; });
    device.answer("set_bootloader_mode", [&device](int mode) {
        enum Status { OK, INVALID_MODE, NO_CHANGE, DEVICE_IDENTIFIER_INCORRECT = 4, CRC_MISMATCH };
        if (mode > 4)
            return INVALID_MODE;
        if (device.get("get_bootloader_mode") == mode)
            return NO_CHANGE;
        if (const Bytes memory = device.flash(); mode == FIRMWARE && !memory.empty()) {
            const FirmwareImage::Fault fault = FirmwareImage::check(memory, device.identifier());
            if (fault != FirmwareImage::NONE)
                return fault == FirmwareImage::OTHER_DEVICE ? DEVICE_IDENTIFIER_INCORRECT : CRC_MISMATCH;
        }
        device.after("bootloader", 20ms, [&device, mode] {
            device.set("get_bootloader_mode", mode);
            if (mode == FIRMWARE)
                device.restart();
        });
        return OK;
    });
}

void equip_kvx(SimulatedDevice &device) {
    equip_memory(device, [](SimulatedDevice &) { return true; });
    device.answer("copy_firmware",
                  [&device] { return int(FirmwareImage::check(device.flash(), device.identifier())); });
}

// A board stores the plugins of the modules at its ports.
void equip_board(SimulatedDevice &device) {
    constexpr size_t CHUNK = 32;
    device.answer("write_quorblet_plugin", [&device](const json &request) {
        device.write_flash(request["offset"].get<size_t>() * CHUNK, request["chunk"],
                           request["port"].get<std::string>()[0]);
    });
    device.answer("read_quorblet_plugin", [&device](const json &request) {
        Bytes memory = device.flash(request["port"].get<std::string>()[0]);
        const size_t place = request["offset"].get<size_t>() * CHUNK;
        memory.resize(std::max(memory.size(), place + CHUNK));
        return Bytes(memory.begin() + std::ptrdiff_t(place), memory.begin() + std::ptrdiff_t(place + CHUNK));
    });
}

const Behaviour bootloader("", [](SimulatedDevice &device) {
    const DeviceClass &kind = device.device_class();
    if (kind.find_function("set_bootloader_mode"))
        equip_module(device);
    else if (kind.find_function("copy_firmware"))
        equip_kvx(device);
    else if (kind.find_function("write_quorblet_plugin"))
        equip_board(device);
});

} // namespace
