#include "simulator/published_updates.h"

#include "simulator/firmware_image.h"
#include "simulator/zip_file.h"

namespace {

std::string join(const std::array<uint8_t, 3> &version, char separator) {
    return std::to_string(version[0]) + separator + std::to_string(version[1]) + separator + std::to_string(version[2]);
}

bool takes_archive(const DeviceClass &kind) {
    return kind.find_function("write_firmware");
}

// Only main boards have this function, which writes the firmware (plugin) of a module.
bool is_main_board(const DeviceClass &kind) {
    return kind.find_function("write_quorblet_plugin");
}

} // namespace

std::string firmware_file(const SimulatedDevice &device, const std::array<uint8_t, 3> &version) {
    const Bytes image = FirmwareImage{device.identifier(), version}.make();
    const QByteArray content(reinterpret_cast<const char *>(image.data()), int(image.size()));
    return (takes_archive(device.device_class()) ? zip_file({{"firmware.bin", content}}) : content).toStdString();
}

void publish_updates(DownloadServer &server, Simulator &simulator) {
    std::map<std::string, const SimulatedDevice *> newest; // by kind
    for (const SimulatedDevice *device : simulator.devices()) {
        const DeviceClass &kind = device->device_class();
        if (kind.identifier < 0 || kind.class_name == "QuorbOXA") // nothing is published for them
            continue;
        const SimulatedDevice *&known = newest[std::string(kind.url_part)];
        if (!known || known->firmware() < device->firmware())
            known = device;
    }

    std::string latest_versions, all_versions;
    for (const auto &[url_part, device] : newest) {
        const std::string sort = is_main_board(device->device_class()) ? "quorb" : "quorblet";
        const std::string line = sort + "s:" + url_part + ':';
        const std::string path = "/firmwares/" + sort + "s/" + url_part + '/' + sort + '_' + url_part + "_firmware_";
        const std::array<uint8_t, 3> installed = device->firmware();
        std::array<uint8_t, 3> newer = installed;
        ++newer[2];
        latest_versions += line + join(newer, '.') + '\n';
        for (const auto &version : {newer, installed}) {
            all_versions += line + join(version, '.') + '\n';
            server.put(path + join(version, '_') + (takes_archive(device->device_class()) ? ".zbin" : ".bin"),
                       firmware_file(*device, version));
        }
    }

    const std::string extension = "extensions:wifi_v2:2.1.7\n";
    server.put("/firmwares/extensions/wifi_v2/extension_wifi_v2_firmware_2_1_7.zbin",
               zip_file({{"0x1000.bin", QByteArray(20'000, 'x')}, {"0x0.bin", "\xe9 starts it"}}).toStdString());
    server.put("/latest_versions.txt", latest_versions + extension);
    server.put("/all_versions.txt", all_versions + extension);
}
