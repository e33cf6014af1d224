#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include <QObject>
#include <QString>

#include "core/device_info.h"

// Versions that the manufacturer's server offers for one url part.
struct PublishedVersions {
    QString name;
    Version firmware_version_latest;
    std::vector<Version> firmware_versions; // in the server's order
};

struct LatestFirmwares {
    using Table = std::map<QString, PublishedVersions>; // by url part

    Table tool_infos;
    Table firmware_infos; // of main boards
    Table plugin_infos;   // of modules
    Table extension_firmware_infos;
    Table oxa_image_infos;
    Table bindings_infos;
};

// Records of the current connection, and the latest versions of everything. GUI thread only.
class Inventory : public QObject {
    Q_OBJECT

public:
    static inline const QString UID_QUORBV = "$QUORBV";
    static inline const QString UID_QUORBD = "$QUORBD";

    Inventory();

    void add_info(const std::shared_ptr<DeviceInfo> &info);
    void remove_info(const QString &uid);
    // Emits info_changed() for every changed device.
    void sync();

    std::shared_ptr<AbstractInfo> get_info(const QString &uid) const; // also for UID_QUORBV and UID_QUORBD
    std::shared_ptr<DeviceInfo> get_device_info(const QString &uid) const;

    // Sorted by name. The lists are copies, so devices may come and go during an iteration.
    std::vector<std::shared_ptr<AbstractInfo>> get_infos() const;
    std::vector<std::shared_ptr<DeviceInfo>> get_device_infos() const;
    std::vector<std::shared_ptr<DeviceInfo>> get_connected_infos(const QString &uid) const; // attached to uid
    std::vector<std::shared_ptr<DeviceInfo>> get_quorb_infos() const;
    std::vector<std::shared_ptr<DeviceInfo>> get_quorblet_infos() const; // including KVX
    std::vector<std::shared_ptr<ExtensionInfo>> get_extension_infos() const;

    // Visits every device: boards by name, each followed by the devices attached to it, in the order of connection.
    // visit(device, parent_row) returns the device's own row, which is passed to its children as parent_row.
    template <class Row, class Visit> void walk_devices(Row root, Visit visit) const;

    const LatestFirmwares &get_latest_fws() const { return latest_fws_; }
    void update_latest_fws(const LatestFirmwares &latest);
    void reset_latest_fws() { update_latest_fws({}); }
    Version get_latest_fw(const AbstractInfo &info) const;
    // Updates the latest version in the record and in those that belong to it. Returns whether any has changed.
    bool update_firmware_version_latest(AbstractInfo &info) const;

signals:
    void info_changed(const QString &uid);

private:
    std::vector<std::pair<QString, std::shared_ptr<AbstractInfo>>> infos_; // in insertion order
    LatestFirmwares latest_fws_;
};

Inventory &inventory();

template <class Row, class Visit> void Inventory::walk_devices(Row root, Visit visit) const {
    const std::function<void(const std::shared_ptr<DeviceInfo> &, Row)> walk = [&](const auto &info, Row parent) {
        const Row row = visit(info, parent);
        for (const auto &child : info->connections_values())
            walk(child, row);
    };
    for (const auto &info : get_device_infos()) {
        if (info->reverse_connection.expired())
            walk(info, root);
    }
}
