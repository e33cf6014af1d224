#include "core/inventory.h"

#include <algorithm>
#include <utility>

#include <QVersionNumber>

namespace {

template <class Info> void sort_by_name(std::vector<std::shared_ptr<Info>> &infos) {
    std::ranges::stable_sort(infos, {}, [](const auto &info) -> const QString & { return info->name; });
}

Version latest_of(const LatestFirmwares::Table &table, const QString &url_part) {
    const auto published = table.find(url_part);
    return published == table.end() ? Version{} : published->second.firmware_version_latest;
}

} // namespace

Inventory::Inventory() {
    const auto quorbd = std::make_shared<ToolInfo>("Quorb Daemon", "quorbd");
    const auto quorbv = std::make_shared<ToolInfo>("Quorb Viewer", "quorbv");
    const auto version = QVersionNumber::fromString(QUORBV_VERSION);
    quorbv->firmware_version_installed =
        Version{version.majorVersion(), version.minorVersion(), version.microVersion()};
    infos_ = {{UID_QUORBD, quorbd}, {UID_QUORBV, quorbv}};
}

void Inventory::add_info(const std::shared_ptr<DeviceInfo> &info) {
    const QString uid = info->uid;
    const auto known = std::ranges::find(infos_, uid, &decltype(infos_)::value_type::first);
    if (known == infos_.end())
        infos_.emplace_back(uid, info);
    else
        known->second = info;
    emit info_changed(uid);
}

void Inventory::remove_info(const QString &uid) {
    const auto info = get_device_info(uid);
    if (!info)
        return;
    if (const auto parent = info->reverse_connection.lock())
        parent->connections_remove_value(info);
    for (const auto &child : info->connections_values())
        child->reverse_connection.reset();
    std::erase_if(infos_, [&](const auto &entry) { return entry.first == uid; });
    emit info_changed(uid);
}

void Inventory::sync() {
    std::vector<std::shared_ptr<AbstractInfo>> changed; // usually few, so only these are sorted
    for (const auto &[uid, info] : infos_) {
        if (const auto *device = dynamic_cast<DeviceInfo *>(info.get())) {
            for (const auto &extension : device->extensions) {
                if (extension && std::exchange(extension->changed_, false))
                    info->mark_as_changed();
            }
        }
        if (info->changed_)
            changed.push_back(info);
    }
    sort_by_name(changed);
    for (const auto &info : changed) {
        if (!std::exchange(info->changed_, false))
            continue; // already announced by a slot that called sync()
        if (const auto device = std::dynamic_pointer_cast<DeviceInfo>(info))
            emit info_changed(device->uid);
    }
}

std::shared_ptr<AbstractInfo> Inventory::get_info(const QString &uid) const {
    const auto info = std::ranges::find(infos_, uid, &decltype(infos_)::value_type::first);
    return info == infos_.end() ? nullptr : info->second;
}

std::shared_ptr<DeviceInfo> Inventory::get_device_info(const QString &uid) const {
    return std::dynamic_pointer_cast<DeviceInfo>(get_info(uid));
}

std::vector<std::shared_ptr<AbstractInfo>> Inventory::get_infos() const {
    std::vector<std::shared_ptr<AbstractInfo>> infos;
    for (const auto &[uid, info] : infos_)
        infos.push_back(info);
    sort_by_name(infos);
    return infos;
}

std::vector<std::shared_ptr<DeviceInfo>> Inventory::get_device_infos() const {
    std::vector<std::shared_ptr<DeviceInfo>> devices;
    for (const auto &info : get_infos()) {
        if (auto device = std::dynamic_pointer_cast<DeviceInfo>(info))
            devices.push_back(std::move(device));
    }
    return devices;
}

std::vector<std::shared_ptr<DeviceInfo>> Inventory::get_connected_infos(const QString &uid) const {
    std::vector<std::shared_ptr<DeviceInfo>> devices;
    for (const auto &[own_uid, info] : infos_) {
        if (auto device = std::dynamic_pointer_cast<DeviceInfo>(info); device && device->connected_uid == uid)
            devices.push_back(std::move(device));
    }
    sort_by_name(devices);
    return devices;
}

std::vector<std::shared_ptr<DeviceInfo>> Inventory::get_quorb_infos() const {
    auto devices = get_device_infos();
    std::erase_if(devices, [](const auto &info) { return info->kind != AbstractInfo::Kind::quorb; });
    return devices;
}

std::vector<std::shared_ptr<DeviceInfo>> Inventory::get_quorblet_infos() const {
    auto devices = get_device_infos();
    std::erase_if(devices, [](const auto &info) { return info->kind == AbstractInfo::Kind::quorb; });
    return devices;
}

std::vector<std::shared_ptr<ExtensionInfo>> Inventory::get_extension_infos() const {
    std::vector<std::shared_ptr<ExtensionInfo>> extensions;
    for (const auto &info : get_device_infos())
        std::ranges::copy_if(info->extensions, std::back_inserter(extensions),
                             [](const auto &e) { return e != nullptr; });
    sort_by_name(extensions);
    return extensions;
}

void Inventory::update_latest_fws(const LatestFirmwares &latest) {
    latest_fws_ = latest;
    for (const auto &info : get_infos())
        update_firmware_version_latest(*info);
    sync();
}

Version Inventory::get_latest_fw(const AbstractInfo &info) const {
    if (dynamic_cast<const QuorbOXAInfo *>(&info))
        return latest_of(latest_fws_.oxa_image_infos, "full");
    switch (info.kind) {
    case AbstractInfo::Kind::quorb:
        if (!static_cast<const DeviceInfo &>(info).flashable_like_quorblet)
            return latest_of(latest_fws_.firmware_infos, info.url_part);
        [[fallthrough]];
    case AbstractInfo::Kind::quorblet:
        return latest_of(latest_fws_.plugin_infos, info.url_part);
    case AbstractInfo::Kind::extension:
        return latest_of(latest_fws_.extension_firmware_infos, info.url_part);
    case AbstractInfo::Kind::tool:
        return latest_of(latest_fws_.tool_infos, info.url_part);
    case AbstractInfo::Kind::bindings:
        return latest_of(latest_fws_.bindings_infos, info.url_part);
    case AbstractInfo::Kind::kvx: // has no published versions
        break;
    }
    return {};
}

bool Inventory::update_firmware_version_latest(AbstractInfo &info) const {
    const Version latest = get_latest_fw(info);
    bool changed = info.firmware_version_latest != latest;
    info.firmware_version_latest = latest;

    if (const auto *device = dynamic_cast<const DeviceInfo *>(&info)) {
        for (const auto &extension : device->extensions)
            changed |= extension && update_firmware_version_latest(*extension);
    }
    if (const auto *board = dynamic_cast<const QuorbOXAInfo *>(&info)) {
        changed |= update_firmware_version_latest(*board->quorbv_info.get());
        for (const auto &bindings : board->bindings_infos.get())
            changed |= update_firmware_version_latest(*bindings);
    }
    // The board's row also shows updates of its extensions and software.
    if (changed)
        info.mark_as_changed();
    return changed;
}

Inventory &inventory() {
    static Inventory instance;
    return instance;
}
