#pragma once

#include <nlohmann/json.hpp>

#include <QTreeWidget>

struct KindSpec;

// The devices to log, each with its values and options to set.
class LoggedDevices : public QTreeWidget {
public:
    LoggedDevices();

    // An entry of a configuration. A device that is listed already, by its kind and UID, is not added again.
    void add_device(const nlohmann::json &entry);
    void remove_selected_devices();

    nlohmann::json devices() const; // as entries of a configuration

private:
    void add_values(QTreeWidgetItem *device, const KindSpec &kind, const nlohmann::json &entry);
    void add_options(QTreeWidgetItem *device, const KindSpec &kind, const nlohmann::json &entry);
    QString uid_of(QTreeWidgetItem *device) const;
    nlohmann::json device_entry(QTreeWidgetItem *device) const;
};
