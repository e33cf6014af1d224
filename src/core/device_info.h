#pragma once

#include <array>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include <QPointer>
#include <QString>

#include "core/version.h"

class AbstractInfo;
class DeviceInfo;
class PluginBase;
class TabWindow;

// A field of a record: reads like its value. Assigning another value marks the record as changed.
template <class T> class Field {
public:
    explicit Field(AbstractInfo &record, T value = {}) : record_(record), value_(std::move(value)) {}
    Field(const Field &) = delete;

    Field &operator=(T value);
    Field &operator=(const Field &other) { return *this = other.value_; }

    operator const T &() const { return value_; }
    const T &get() const { return value_; }
    const T *operator->() const { return &value_; }
    template <class U> bool operator==(const U &value) const { return value_ == value; }
    bool operator==(const Field &other) const { return value_ == other.value_; }

private:
    AbstractInfo &record_;
    T value_;
};

// What the program knows of one thing that has a version: a device, an extension, a program, a language binding.
// Only the GUI thread reads and changes records. They are shared; the links between them are weak.
class AbstractInfo {
public:
    enum class Kind { quorb, quorblet, kvx, extension, tool, bindings };

    virtual ~AbstractInfo() = default;

    const Kind kind;
    Field<QString> name{*this};
    Field<QString> url_part{*this}; // names it in the lists of published versions, and in download paths
    Field<Version> firmware_version_installed{*this};
    Field<Version> firmware_version_latest{*this};

    // A device of unknown version is never outdated.
    bool has_update() const {
        return firmware_version_installed->is_known() &&
               firmware_version_installed.get() < firmware_version_latest.get();
    }

    // A record is changed from the start. The inventory announces changed records in sync().
    void mark_as_changed() { changed_ = true; }

    // For debugging.
    virtual QString description() const;

protected:
    explicit AbstractInfo(Kind kind) : kind(kind) {}

private:
    friend class Inventory;
    bool changed_ = true;
};

template <class T> Field<T> &Field<T>::operator=(T value) {
    if (!(value_ == value)) {
        value_ = std::move(value);
        record_.mark_as_changed();
    }
    return *this;
}

// The viewer or the daemon.
class ToolInfo final : public AbstractInfo {
public:
    ToolInfo(const QString &name, const QString &url_part);
};

// A language binding installed on an OXA Quorb.
class BindingsInfo final : public AbstractInfo {
public:
    explicit BindingsInfo(const QString &url_part);
};

class ExtensionInfo final : public AbstractInfo {
public:
    ExtensionInfo();

    Field<int> extension_type{*this, -1};
    Field<QString> position{*this};        // "ext0" or "ext1"
    std::weak_ptr<DeviceInfo> master_info; // the board that carries it

    QString get_combo_item() const;
};

// One enumerated device. make_device_info() gives the right one.
class DeviceInfo : public AbstractInfo {
public:
    // What the devices of a sort have in common.
    struct Traits {
        Kind kind;
        const char *quorblet_ports; // one letter each
        bool flashable_like_quorblet = false;
        bool can_have_extension = false;
    };

    explicit DeviceInfo(const Traits &traits);

    const QString quorblet_ports;
    const bool flashable_like_quorblet; // through the bootloader of modules, not as a main board
    const bool can_have_extension;

    Field<QString> uid{*this};
    Field<QString> connected_uid{*this}; // "0" at the top
    Field<QString> position{*this};      // port letter or stack position, in lower case
    Field<Version> hardware_version{*this};
    Field<int> device_identifier{*this};
    Field<int> enumeration_type{*this, -1};
    QPointer<PluginBase> plugin;
    QPointer<TabWindow> tab_window;
    std::array<std::shared_ptr<ExtensionInfo>, 2> extensions; // in the slots "ext0" and "ext1"

    // Neither a port letter nor "0" to "9" is unique: a module that was plugged in while the board was running shares
    // its port with the one before.
    using Connection = std::pair<QString, std::shared_ptr<DeviceInfo>>; // port, device
    std::weak_ptr<DeviceInfo> reverse_connection;                       // the parent
    std::vector<Connection> connections_items() const;
    std::vector<QString> connections_keys() const;
    std::vector<std::shared_ptr<DeviceInfo>> connections_values() const;
    std::vector<std::shared_ptr<DeviceInfo>> connections_get(const QString &port) const;
    bool connections_add_item(const Connection &connection); // tells whether the port was taken already
    void connections_remove_item(const Connection &connection);
    void connections_remove_value(const std::shared_ptr<DeviceInfo> &device);

    std::shared_ptr<ExtensionInfo> get_extension_info(int extension_type) const;
    QString get_combo_item() const;
    QString description() const override;

private:
    std::vector<std::pair<QString, std::weak_ptr<DeviceInfo>>> connections_;
};

class QuorbMasterInfo final : public DeviceInfo {
public:
    QuorbMasterInfo();

    Field<std::optional<int>> connection_type{*this}; // empty until the tab has read it
};

class QuorbOXAInfo final : public DeviceInfo {
public:
    QuorbOXAInfo();

    Field<std::shared_ptr<ToolInfo>> quorbv_info; // the viewer on the board
    Field<std::vector<std::shared_ptr<BindingsInfo>>> bindings_infos{*this};

    // Older images can't update the viewer and the language bindings that they contain.
    static constexpr Version FIRST_IMAGE_WITH_SOFTWARE_UPDATES{1, 14, 0};
    bool has_quorbv_update() const;
};

std::shared_ptr<DeviceInfo> make_device_info(int device_identifier, const QString &position);

// Identifiers of KVX modules begin with the digits 20.
bool is_kvx(int device_identifier);

// "C/C++ Bindings"; empty for an unknown url part.
QString get_bindings_name(const QString &url_part);

// Positions are kept in lower case and shown as "A", "0", "Ext1".
QString position_text(const QString &position);
