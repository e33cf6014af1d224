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

// A field of a record, implicitly convertible to its value. Assigning a different value marks the record as changed.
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

// Record of something that has a version: a device, an extension, a program or a language binding. GUI thread only.
// Records are shared; links between devices, and from an extension to its board, are weak.
class AbstractInfo {
public:
    enum class Kind { quorb, quorblet, kvx, extension, tool, bindings };

    virtual ~AbstractInfo() = default;

    const Kind kind;
    Field<QString> name{*this};
    Field<QString> url_part{*this}; // identifies it in the lists of published versions and in download paths
    Field<Version> firmware_version_installed{*this};
    Field<Version> firmware_version_latest{*this};

    bool has_update() const {
        return firmware_version_installed->is_known() &&
               firmware_version_installed.get() < firmware_version_latest.get();
    }

    // New records count as changed, too. Inventory::sync() announces the changes.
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

// An enumerated device. Use make_device_info() to create an object of the right class.
class DeviceInfo : public AbstractInfo {
public:
    // Properties shared by all devices of a type.
    struct Traits {
        Kind kind;
        const char *quorblet_ports; // one letter per port
        bool flashable_like_quorblet = false;
        bool can_have_extension = false;
    };

    explicit DeviceInfo(const Traits &traits);

    const QString quorblet_ports;
    const bool flashable_like_quorblet; // through the bootloader for modules, not like a main board
    const bool can_have_extension;

    Field<QString> uid{*this};
    Field<QString> connected_uid{*this}; // UID of the parent, "0" if there is none
    Field<QString> position{*this};      // port letter or stack position, in lower case
    Field<Version> hardware_version{*this};
    Field<int> device_identifier{*this};
    Field<int> enumeration_type{*this, -1};
    QPointer<PluginBase> plugin;
    QPointer<TabWindow> tab_window;
    std::array<std::shared_ptr<ExtensionInfo>, 2> extensions; // in the slots "ext0" and "ext1"

    // Ports are not unique, neither letters nor "0" to "9": when a module is replaced while the board is running, the
    // old one stays listed on the same port.
    using Connection = std::pair<QString, std::shared_ptr<DeviceInfo>>; // port, device
    std::weak_ptr<DeviceInfo> reverse_connection;                       // the parent
    std::vector<Connection> connections_items() const;
    std::vector<QString> connections_keys() const;
    std::vector<std::shared_ptr<DeviceInfo>> connections_values() const;
    std::vector<std::shared_ptr<DeviceInfo>> connections_get(const QString &port) const;
    bool connections_add_item(const Connection &connection); // returns whether the port was already taken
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

// Formats a position, which is stored in lower case, for display: "A", "0", "Ext1".
QString position_text(const QString &position);
