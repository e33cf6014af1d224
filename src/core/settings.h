#pragma once

#include <memory>
#include <optional>
#include <vector>

#include <QString>

// Texts that the program keeps for its user. Nothing is cached: every read looks anew, every write is there at once.
class SettingsStore {
public:
    struct Entry {
        QString section, key, value;
    };

    virtual ~SettingsStore() = default;
    virtual std::optional<QString> read(const QString &section, const QString &key) const = 0;
    // What belongs together is written together, so that whoever ends the program meanwhile doesn't split it.
    virtual bool write(const std::vector<Entry> &entries) = 0;
};

// Keeps all lines that it doesn't know, and replaces the file as a whole: a failed write leaves the old one intact.
class IniFile final : public SettingsStore {
public:
    explicit IniFile(const QString &path) : path_(path) {}
    std::optional<QString> read(const QString &section, const QString &key) const override;
    bool write(const std::vector<Entry> &entries) override;

private:
    std::optional<QStringList> lines() const;
    const QString path_;
};

// Where programs of this operating system keep their settings.
std::unique_ptr<SettingsStore> system_settings();
SettingsStore &settings();

bool get_use_fusion_gui_style();
void set_use_fusion_gui_style(bool use);
bool get_auto_search_for_updates();
void set_auto_search_for_updates(bool search);
