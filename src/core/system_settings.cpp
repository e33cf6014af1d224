// One implementation for each operating system.
#include "core/settings.h"

#include <QDebug>
#include <QDir>
#include <QSettings>

#if defined(Q_OS_LINUX)

std::unique_ptr<SettingsStore> system_settings() {
    QString directory = qEnvironmentVariable("XDG_CONFIG_HOME");
    if (directory.isEmpty())
        directory = QDir::homePath() + "/.config";
    return std::make_unique<IniFile>(directory + "/Quenlo/quorbv.conf");
}

#elif defined(Q_OS_WIN)

namespace {

constexpr const char *REGISTRY_KEY = "HKEY_CURRENT_USER\\Software\\Quenlo\\Quorbv";

// Stores flags and the port as numbers, and converts them from and to the strings of SettingsStore.
class Registry final : public SettingsStore {
public:
    std::optional<QString> read(const QString &, const QString &key) const override {
        const QVariant value = QSettings(REGISTRY_KEY, QSettings::NativeFormat).value(key);
        if (!value.isValid())
            return {};
        if (!is_flag(key))
            return value.toString();
        if (value == 0 || value == 1)
            return value == 1 ? "true" : "false";
        return {};
    }

    bool write(const std::vector<Entry> &entries) override {
        bool written = true;
        for (const Entry &entry : entries)
            written &= write_entry(entry);
        return written;
    }

private:
    static bool write_entry(const Entry &entry) {
        QSettings registry(REGISTRY_KEY, QSettings::NativeFormat);
        if (is_flag(entry.key))
            registry.setValue(entry.key, entry.value.compare("true", Qt::CaseInsensitive) == 0 ? 1 : 0);
        else if (entry.key == "Port")
            registry.setValue(entry.key, entry.value.toInt());
        else
            registry.setValue(entry.key, entry.value);
        registry.sync();
        if (registry.status() == QSettings::NoError)
            return true;
        qWarning("Could not set registry value: HKCU\\Software\\Quenlo\\Quorbv\\%s", qUtf8Printable(entry.key));
        return false;
    }

    static bool is_flag(const QString &key) {
        return QStringList{"UseFusionGUIStyle", "AutoSearchForUpdates", "UseAuthentication", "RememberSecret"}.contains(
            key);
    }
};

} // namespace

std::unique_ptr<SettingsStore> system_settings() {
    return std::make_unique<Registry>();
}

#elif defined(Q_OS_MACOS)

namespace {

class PropertyList final : public SettingsStore {
public:
    std::optional<QString> read(const QString &, const QString &key) const override {
        const QVariant value = QSettings(path_, QSettings::NativeFormat).value(key);
        return value.isValid() ? std::optional(value.toString()) : std::nullopt;
    }

    bool write(const std::vector<Entry> &entries) override {
        QSettings preferences(path_, QSettings::NativeFormat);
        for (const Entry &entry : entries)
            preferences.setValue(entry.key, entry.value);
        preferences.sync();
        return preferences.status() == QSettings::NoError;
    }

private:
    const QString path_ = QDir::homePath() + "/Library/Preferences/com.quenlo.quorbv.plist";
};

} // namespace

std::unique_ptr<SettingsStore> system_settings() {
    return std::make_unique<PropertyList>();
}

#else

namespace {

class NoSettings final : public SettingsStore {
public:
    NoSettings() { printf("Unsupported platform: %s\n", qUtf8Printable(QSysInfo::kernelType())); }
    std::optional<QString> read(const QString &, const QString &) const override { return {}; }
    bool write(const std::vector<Entry> &) override { return false; }
};

} // namespace

std::unique_ptr<SettingsStore> system_settings() {
    return std::make_unique<NoSettings>();
}

#endif
