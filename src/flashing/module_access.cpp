#include "flashing/module_access.h"

#include <algorithm>
#include <thread>

#include "bindings/error.h"
#include "bindings/uid.h"
#include "flashing/firmware_archive.h"
#include "flashing/flash_tasks.h"
#include "plugin_system/fallback_tabs.h"

using namespace std::chrono_literals;

namespace {

const QString TITLE = "Quorblet";

template <class... Visitors> struct overloaded : Visitors... {
    using Visitors::operator()...;
};

[[noreturn]] void fail(const QString &text) {
    throw TaskFailure(TITLE, text);
}

void wait(std::chrono::milliseconds time) {
    std::this_thread::sleep_for(time);
}

// Classic modules: the board stores a plugin for each port, in chunks, and uses it from its next start on.

constexpr int CLASSIC_CHUNK = 32;
constexpr int LARGEST_CLASSIC_PLUGIN = 4084; // the rest of the memory belongs to the board

void write_classic(ParentPort module, const QByteArray &plugin, const QString &name, FlashProgress &progress) {
    if (plugin.size() > LARGEST_CLASSIC_PLUGIN)
        fail("Could not write Quorblet plugin: Plugin is larger than 4084 bytes (the maximum plugin size for classic "
             "Quorblets).");
    std::vector<std::array<uint8_t, CLASSIC_CHUNK>> chunks((plugin.size() + CLASSIC_CHUNK - 1) / CLASSIC_CHUNK);
    for (int i = 0; i < plugin.size(); ++i)
        chunks[size_t(i / CLASSIC_CHUNK)][size_t(i % CLASSIC_CHUNK)] = uint8_t(plugin[i]);

    progress.reset("Writing plugin: " + name, int(chunks.size()));
    module.parent.set_response_expected(MainBoardDevice::FUNCTION_WRITE_QUORBLET_PLUGIN, true);
    for (size_t i = 0; i < chunks.size(); ++i) {
        try {
            module.parent.write_quorblet_plugin(module.port, i, chunks[i]);
        } catch (const Error &error) {
            fail("Could not write Quorblet plugin: " + error_to_name(error));
        }
        progress.update(int(i) + 1);
        wait(15ms);
    }
    wait(100ms);
    progress.reset("Verifying written plugin: " + name, int(chunks.size()));
    wait(100ms);
    for (size_t i = 0; i < chunks.size(); ++i) {
        std::array<uint8_t, CLASSIC_CHUNK> written;
        try {
            written = module.parent.read_quorblet_plugin(module.port, i);
        } catch (const Error &error) {
            fail("Could not read Quorblet plugin back for verification: " + error_to_name(error));
        }
        if (written != chunks[i])
            fail("Could not flash Quorblet plugin: Verification error");
        progress.update(int(i) + 1);
        wait(15ms);
    }
}

// Modules with a processor of their own: firmware is sent in packets, four of which fill a page of the flash.

constexpr int PACKET = 64;
constexpr int PAGE = 4 * PACKET;

QByteArray find_image(const QByteArray &archive, const QString &missing_title) {
    std::vector<ArchiveMember> members;
    try {
        members = read_zip(archive);
    } catch (const std::runtime_error &error) {
        fail(QString("Could not read *.zbin file: %1").arg(error.what()));
    }
    const auto image =
        std::ranges::find_if(members, [](const ArchiveMember &member) { return member.name.endsWith("firmware.bin"); });
    if (image == members.end())
        throw TaskFailure(missing_title, "Could not find firmware in *.zbin file");
    return image->data;
}

// Returns the packets that have to be written: those up to the end of the program, and the last page, which describes
// the firmware. The flash between them should be empty.
std::vector<int> choose_packets(const QByteArray &image) {
    const QByteArray magic("\x78\x56\x34\x12", 4); // at the end of the program
    const int last_byte = image.lastIndexOf(magic, std::max(0, image.size() - 13 - 3)) + 3;
    if (last_byte < 4 || image.size() < PACKET)
        fail("Could not find magic number in firmware");

    const int count = image.size() / PACKET;
    std::vector<int> packets;
    const int end = last_byte >= image.size() - PAGE ? count : (last_byte / PAGE + 1) * 4;
    for (int i = 0; i < count; ++i) {
        if (i < end || i >= count - 4)
            packets.push_back(i);
    }
    return packets;
}

template <class Module>
void write_packets(const Module &module, const QByteArray &image, const std::vector<int> &packets,
                   const QString &failure, const QString &failure_title, FlashProgress &progress) {
    for (size_t i = 0; i < packets.size(); ++i) {
        std::array<uint8_t, PACKET> data;
        std::copy_n(image.begin() + packets[i] * PACKET, PACKET, data.begin());
        progress.update(int(i));
        const auto write = [&] {
            module.set_write_firmware_pointer(packets[i] * PACKET);
            module.write_firmware(data);
        };
        try {
            write();
        } catch (const Error &) {
            try {
                write();
            } catch (const Error &error) {
                throw TaskFailure(failure_title, failure.arg(error.what()));
            }
        }
    }
}

// Retries ask, because the module restarts for each change of its mode and may miss requests.
template <class Ask> auto ask_again(Ask ask) -> std::invoke_result_t<Ask> {
    for (int i = 0; i < 11; ++i) {
        if (i > 0)
            wait(250ms);
        try {
            if (const auto answer = ask())
                return answer;
        } catch (const Error &) {
        }
    }
    return {};
}

std::optional<int> request_mode(const CoprocessorDevice &module, int mode) {
    return ask_again([&] { return std::optional<int>(module.set_bootloader_mode(mode)); });
}

bool wait_for_mode(const CoprocessorDevice &module, int mode) {
    return ask_again([&] { return module.get_bootloader_mode() == mode; });
}

QString status_text(int status, bool second_try) {
    static const std::pair<int, const char *> NAMES[] = {
        {CoprocessorDevice::BOOTLOADER_STATUS_INVALID_MODE, "Invalid mode"},
        {CoprocessorDevice::BOOTLOADER_STATUS_ENTRY_FUNCTION_NOT_PRESENT, "Entry function not present"},
        {CoprocessorDevice::BOOTLOADER_STATUS_DEVICE_IDENTIFIER_INCORRECT, "Device identifier incorrect"},
        {CoprocessorDevice::BOOTLOADER_STATUS_CRC_MISMATCH, "CRC Mismatch"},
    };
    for (const auto &[known, name] : NAMES) {
        if (known == status)
            return QString("%1 (Error %2%3)").arg(name).arg(status).arg(second_try ? ", second try" : "");
    }
    return QString("Error %1").arg(status);
}

void write_comcu(const CoprocessorDevice &module, const QByteArray &archive, const QString &name,
                 FlashProgress &progress) {
    using Module = CoprocessorDevice;
    progress.reset("Starting bootloader mode", 0);
    const QByteArray image = find_image(archive, TITLE);
    std::vector<int> packets = choose_packets(image);

    for (const bool second_try : {false, true}) {
        const QString mark = second_try ? " (second try)" : "";
        if (!request_mode(module, Module::BOOTLOADER_MODE_BOOTLOADER) ||
            !wait_for_mode(module, Module::BOOTLOADER_MODE_BOOTLOADER))
            fail("Device did not enter bootloader mode in 2.5 seconds" + mark);

        progress.reset("Writing plugin" + mark + ": " + name, int(packets.size()));
        write_packets(module, image, packets, "Could not write plugin" + mark + ": %1", TITLE, progress);

        progress.reset("Changing from bootloader mode to firmware mode" + mark, 0);
        const std::optional<int> status = request_mode(module, Module::BOOTLOADER_MODE_FIRMWARE);
        if (!status)
            fail("Device did not enter firmware mode in 2.5 seconds");
        if (*status == Module::BOOTLOADER_STATUS_OK || *status == Module::BOOTLOADER_STATUS_NO_CHANGE)
            break;
        if (second_try || *status != Module::BOOTLOADER_STATUS_CRC_MISMATCH)
            fail("Could not change from bootloader mode to firmware mode: " + status_text(*status, second_try));
        // The flash between the two parts wasn't empty, so write all packets.
        packets.resize(size_t(image.size() / PACKET));
        std::ranges::generate(packets, [i = 0]() mutable { return i++; });
    }
    if (!wait_for_mode(module, Module::BOOTLOADER_MODE_FIRMWARE))
        fail("Device did not enter firmware mode in 2.5 seconds");
}

void write_kvx(const KVXUnknown &module, const QByteArray &archive, const QString &name, FlashProgress &progress) {
    const QString title = "KVX Module";
    progress.reset("Starting bootloader mode", 0);
    QByteArray image = find_image(archive, title);
    if (image.isEmpty())
        throw TaskFailure(title, "Could not find firmware in *.zbin file");
    image.append(QByteArray((PACKET - image.size() % PACKET) % PACKET, 0));
    std::vector<int> packets(size_t(image.size() / PACKET));
    std::ranges::generate(packets, [i = 0]() mutable { return i++; });

    progress.reset("Writing plugin: " + name, int(packets.size()));
    write_packets(module, image, packets, "Could not write firmware: %1", title, progress);

    int status;
    try {
        status = module.copy_firmware();
        if (status == KVXUnknown::COPY_STATUS_OK)
            return module.reset();
    } catch (const Error &error) {
        throw TaskFailure(title, QString("Could not write firmware: %1").arg(error.what()));
    }
    switch (status) {
    case KVXUnknown::COPY_STATUS_DEVICE_IDENTIFIER_INCORRECT:
        fail("Could not flash firmware: Device identifier incorrect (Error 1)");
    case KVXUnknown::COPY_STATUS_MAGIC_NUMBER_INCORRECT:
        fail("Could not flash firmware: Magic number incorrect (Error 2)");
    case KVXUnknown::COPY_STATUS_LENGTH_MALFORMED:
        fail("Could not flash firmware: Length malformed (Error 3)");
    case KVXUnknown::COPY_STATUS_CRC_MISMATCH:
        fail("Could not flash firmware: CRC mismatch (Error 4)");
    default:
        fail(QString("Could not flash firmware: Error %1").arg(status));
    }
}

} // namespace

std::optional<ModuleAccess> get_module_access(const DeviceInfo *module, const DeviceInfo *parent, const QString &port) {
    if (const PluginBase *plugin = module ? module->plugin.data() : nullptr) {
        if (const auto *unknown = dynamic_cast<const UnknownTab *>(plugin); unknown && unknown->kvx())
            return *unknown->kvx();
        if (plugin->module())
            return *plugin->module();
        if (dynamic_cast<const ErrorTab *>(plugin)) // doesn't know which firmware the module takes
            return {};
    }
    const PluginBase *board = parent ? parent->plugin.data() : nullptr;
    if (!board || !board->main_board() || port.isEmpty())
        return {};
    return ParentPort{*board->main_board(), port[0].toLatin1(), &board->connection()};
}

void write_quorblet_plugin(const ModuleAccess &module, const QByteArray &plugin, const QString &name,
                           FlashProgress &progress) {
    if (plugin.isEmpty())
        fail("Could not read plugin file");
    std::visit(overloaded{[&](const ParentPort &port) { write_classic(port, plugin, name, progress); },
                          [&](const CoprocessorDevice &device) { write_comcu(device, plugin, name, progress); },
                          [&](const KVXUnknown &device) { write_kvx(device, plugin, name, progress); }},
               module);
}

uint32_t read_uid(const ModuleAccess &module) {
    return std::visit(overloaded{[](const ParentPort &port) {
                                     return uint32_t(
                                         base58decode(port.connection->read_quorblet_uid(port.parent, port.port)));
                                 },
                                 [](const auto &device) { return device.read_uid(); }},
                      module);
}

void write_uid(const ModuleAccess &module, uint32_t uid) {
    std::visit(overloaded{[&](const ParentPort &port) {
                              port.connection->write_quorblet_uid(port.parent, port.port, base58encode(uid));
                          },
                          [&](const auto &device) { device.write_uid(uid); }},
               module);
}

QString error_to_name(const Error &error) {
    switch (error.value) {
    case Error::TIMEOUT:
        return "Timeout";
    case Error::NOT_CONNECTED:
        return "No TCP/IP connection";
    case Error::INVALID_PARAMETER:
        return "Invalid parameter";
    case Error::NOT_SUPPORTED:
        return "Not supported";
    default:
        return error.what();
    }
}
