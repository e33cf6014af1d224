#pragma once

#include <nlohmann/json.hpp>

#include <QTreeWidget>

struct KindSpec;

// List of the devices to log, with editors for their values and options.
class LoggedDevices : public QTreeWidget {
public:
    LoggedDevices();

    // Adds an entry of a configuration. Ignores unknown kinds, and devices whose kind and UID are already in the list.
    void add_device(const nlohmann::json &entry);
    void remove_selected_devices();

    nlohmann::json devices() const; // as entries of a configuration

private:
    void add_values(QTreeWidgetItem *device, const KindSpec &kind, const nlohmann::json &entry);
    void add_options(QTreeWidgetItem *device, const KindSpec &kind, const nlohmann::json &entry);
    QString uid_of(QTreeWidgetItem *device) const;
    nlohmann::json device_entry(QTreeWidgetItem *device) const;
};
