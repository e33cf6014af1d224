#include "core/settings.h"

#include <algorithm>

#include <QDebug>
#include <QDir>
#include <QFileInfo>

#include "core/file_writing.h"

namespace {

bool is_header(const QString &line) {
    return line.startsWith('[');
}

bool is_comment(const QString &line) {
    return line.startsWith('#') || line.startsWith(';');
}

// Returns the line range of a section, without its header.
std::pair<int, int> find_section(const QStringList &lines, const QString &section) {
    const auto is_wanted = [&](const QString &line) { return line.trimmed() == '[' + section + ']'; };
    const auto header = std::find_if(lines.begin(), lines.end(), is_wanted);
    if (header == lines.end())
        return {-1, -1};
    const auto end = std::find_if(header + 1, lines.end(), is_header);
    return {header - lines.begin() + 1, end - lines.begin()};
}

int find_key(const QStringList &lines, std::pair<int, int> section, const QString &key) {
    for (int i = section.first; i < section.second; ++i) {
        if (!is_comment(lines[i]) && lines[i].contains('=') &&
            lines[i].section('=', 0, 0).trimmed().compare(key, Qt::CaseInsensitive) == 0)
            return i;
    }
    return -1;
}

void set_entry(QStringList &lines, const SettingsStore::Entry &entry) {
    auto range = find_section(lines, entry.section);
    if (range.first < 0) {
        if (!lines.isEmpty() && !lines.last().isEmpty())
            lines.append(QString());
        lines.append('[' + entry.section + ']');
        range = {lines.size(), lines.size()};
    }
    const QString text = entry.key + " = " + QString(entry.value).replace('\n', ' ').replace('\r', ' ');
    if (const int line = find_key(lines, range, entry.key); line >= 0) {
        lines[line] = text;
        return;
    }
    while (range.second > range.first && lines[range.second - 1].trimmed().isEmpty())
        --range.second;
    lines.insert(range.second, text);
}

bool get_flag(const QString &section, const QString &key, bool default_value) {
    const auto text = settings().read(section, key);
    return text ? *text == "true" : default_value;
}

} // namespace

std::optional<QStringList> IniFile::lines() const {
    QFile file(path_);
    if (!file.exists())
        return QStringList();
    if (!file.open(QIODevice::ReadOnly))
        return {};
    QStringList lines = QString::fromUtf8(file.readAll()).split('\n');
    if (lines.last().isEmpty())
        lines.removeLast();
    return lines;
}

std::optional<QString> IniFile::read(const QString &section, const QString &key) const {
    const QStringList lines = this->lines().value_or(QStringList());
    const int line = find_key(lines, find_section(lines, section), key);
    if (line < 0)
        return {};
    return lines[line].section('=', 1).trimmed();
}

bool IniFile::write(const std::vector<Entry> &entries) {
    const auto old_lines = lines();
    if (!old_lines)
        return false; // exists but can't be read: writing would lose its other entries
    QStringList lines = *old_lines;
    for (const Entry &entry : entries)
        set_entry(lines, entry);
    if (lines == *old_lines)
        return true; // common, since the hosts are saved at every exit

    QDir().mkpath(QFileInfo(path_).path());
    const auto error = replace_file(path_, (lines.join('\n') + '\n').toUtf8());
    if (error)
        qCritical("Could not save settings to %s: %s", qUtf8Printable(path_), qUtf8Printable(*error));
    return !error;
}

SettingsStore &settings() {
    static const std::unique_ptr<SettingsStore> store = system_settings();
    return *store;
}

#ifdef Q_OS_MACOS
constexpr bool DEFAULT_USE_FUSION_GUI_STYLE = true;
#else
constexpr bool DEFAULT_USE_FUSION_GUI_STYLE = false;
#endif

bool get_use_fusion_gui_style() {
    return get_flag("GUI", "UseFusionGUIStyle", DEFAULT_USE_FUSION_GUI_STYLE);
}

void set_use_fusion_gui_style(bool use) {
    settings().write({{"GUI", "UseFusionGUIStyle", use ? "true" : "false"}});
}

bool get_auto_search_for_updates() {
    return get_flag("Update", "AutoSearchForUpdates", true);
}

void set_auto_search_for_updates(bool search) {
    settings().write({{"Update", "AutoSearchForUpdates", search ? "true" : "false"}});
}
