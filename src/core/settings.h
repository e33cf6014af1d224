#pragma once

#include <memory>
#include <optional>
#include <vector>

#include <QString>

// Per-user settings. Not cached: every read and write accesses the store.
class SettingsStore {
public:
    struct Entry {
        QString section, key, value;
    };

    virtual ~SettingsStore() = default;
    virtual std::optional<QString> read(const QString &section, const QString &key) const = 0;
    // Write related entries in one call: IniFile then saves all or none of them, even if the program is killed.
    virtual bool write(const std::vector<Entry> &entries) = 0;
};

// Keeps unknown lines. Replaces the file atomically, so a failed write leaves the old one intact.
class IniFile final : public SettingsStore {
public:
    explicit IniFile(const QString &path) : path_(path) {}
    std::optional<QString> read(const QString &section, const QString &key) const override;
    bool write(const std::vector<Entry> &entries) override;

private:
    std::optional<QStringList> lines() const;
    const QString path_;
};

// Returns the usual settings store of this operating system.
std::unique_ptr<SettingsStore> system_settings();
SettingsStore &settings();

bool get_use_fusion_gui_style();
void set_use_fusion_gui_style(bool use);
bool get_auto_search_for_updates();
void set_auto_search_for_updates(bool search);
