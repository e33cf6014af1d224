#pragma once

#include <functional>
#include <map>
#include <memory>
#include <vector>

#include <QObject>
#include <QString>

#include "core/device_info.h"

// What the maker's server offers under one url part.
struct PublishedVersions {
    QString name;
    Version firmware_version_latest;
    std::vector<Version> firmware_versions; // in the order of the server's list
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

// The records of the present connection, and the latest versions of everything. Belongs to the GUI thread.
class Inventory : public QObject {
    Q_OBJECT

public:
    static inline const QString UID_QUORBV = "$QUORBV";
    static inline const QString UID_QUORBD = "$QUORBD";

    Inventory();

    void add_info(const std::shared_ptr<DeviceInfo> &info);
    void remove_info(const QString &uid);
    // Announces every changed device.
    void sync();

    std::shared_ptr<AbstractInfo> get_info(const QString &uid) const; // also the viewer's and the daemon's
    std::shared_ptr<DeviceInfo> get_device_info(const QString &uid) const;

    // Sorted by name. These are copies, safe to walk while devices come and go.
    std::vector<std::shared_ptr<AbstractInfo>> get_infos() const;
    std::vector<std::shared_ptr<DeviceInfo>> get_device_infos() const;
    std::vector<std::shared_ptr<DeviceInfo>> get_connected_infos(const QString &uid) const; // to the device
    std::vector<std::shared_ptr<DeviceInfo>> get_quorb_infos() const;
    std::vector<std::shared_ptr<DeviceInfo>> get_quorblet_infos() const; // and KVX
    std::vector<std::shared_ptr<ExtensionInfo>> get_extension_infos() const;

    // Visits every device: boards by name, below each what is attached to it in the order of connection.
    // visit(device, parent_row) returns the device's own row, which its children get as their parent.
    template <class Row, class Visit> void walk_devices(Row root, Visit visit) const;

    const LatestFirmwares &get_latest_fws() const { return latest_fws_; }
    void update_latest_fws(const LatestFirmwares &latest);
    void reset_latest_fws() { update_latest_fws({}); }
    Version get_latest_fw(const AbstractInfo &info) const;
    // Fills in the latest versions of the record and of all that belongs to it. Tells whether any has changed.
    bool update_firmware_version_latest(AbstractInfo &info) const;

signals:
    void info_changed(const QString &uid);

private:
    std::vector<std::pair<QString, std::shared_ptr<AbstractInfo>>> infos_; // in the order in which they were added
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
