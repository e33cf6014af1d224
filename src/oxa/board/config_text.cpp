#include "oxa/board/config_text.h"

#include <algorithm>
#include <stdexcept>

namespace oxa {

template <class Entries> static auto find_entry(Entries &entries, const QString &name) {
    return std::find_if(entries.begin(), entries.end(), [&](const auto &entry) { return entry.first == name; });
}

static int indent_of(const QString &line) {
    return int(std::find_if(line.begin(), line.end(), [](QChar c) { return !c.isSpace(); }) - line.begin());
}

static void check_line(const QString &text) {
    if (std::any_of(text.begin(), text.end(),
                    [](QChar c) { return c.category() == QChar::Other_Control && c != '\t'; }))
        throw std::invalid_argument("Settings must not contain control characters");
}

std::optional<KeyValues> KeyValues::parse(const QString &text) {
    QStringList lines{"[fake_section]"};
    for (const QString &line : text.split('\n'))
        if (line.contains('='))
            lines << line;
    const auto config = ConfigText::parse(lines.join('\n'));
    return config ? std::optional(*config->find("fake_section")) : std::nullopt;
}

QString KeyValues::to_text() const {
    QString text;
    for (const auto &[key, value] : entries_)
        text += key + " = " + QString(value).replace("\n", "\n\t") + '\n';
    return text + '\n';
}

bool KeyValues::contains(const QString &key) const {
    return find_entry(entries_, key.toLower()) != entries_.end();
}

QString KeyValues::value(const QString &key, const QString &fallback) const {
    const auto entry = find_entry(entries_, key.toLower());
    return entry == entries_.end() ? fallback : entry->second;
}

void KeyValues::set(const QString &key, const QString &value) {
    check_line(key);
    check_line(value);
    const auto entry = find_entry(entries_, key.toLower());
    if (entry == entries_.end())
        entries_.emplace_back(key.toLower(), value);
    else
        entry->second = value;
}

void KeyValues::remove(const QString &key) {
    std::erase_if(entries_, [name = key.toLower()](const auto &entry) { return entry.first == name; });
}

std::optional<ConfigText> ConfigText::parse(const QString &text) {
    ConfigText config;
    KeyValues *section = nullptr;
    int entry_indent = 0;
    bool in_value = false;
    for (const QString &line : text.split('\n')) {
        const QString content = line.trimmed();
        if (content.isEmpty() || content.startsWith('#') || content.startsWith(';'))
            continue;
        if (in_value && indent_of(line) > entry_indent) {
            section->entries_.back().second += '\n' + content;
            continue;
        }
        entry_indent = indent_of(line);
        in_value = false;
        if (content.startsWith('[') && content.contains(']')) {
            const QString name = content.mid(1, content.lastIndexOf(']') - 1);
            if (config.find(name))
                return {};
            section = &config.sections_.emplace_back(name, KeyValues()).second;
            continue;
        }
        const int split =
            int(std::find_if(content.begin(), content.end(), [](QChar c) { return c == '=' || c == ':'; }) -
                content.begin());
        const QString key = content.left(split).trimmed().toLower();
        if (!section || split == content.size() || key.isEmpty() || section->contains(key))
            return {};
        section->entries_.emplace_back(key, content.mid(split + 1).trimmed());
        in_value = true;
    }
    return config;
}

QString ConfigText::to_text() const {
    QString text;
    for (const auto &[name, section] : sections_)
        text += '[' + name + "]\n" + section.to_text();
    return text;
}

QStringList ConfigText::sections() const {
    QStringList names;
    for (const auto &[name, section] : sections_)
        names << name;
    return names;
}

const KeyValues *ConfigText::find(const QString &section) const {
    const auto entry = find_entry(sections_, section);
    return entry == sections_.end() ? nullptr : &entry->second;
}

KeyValues &ConfigText::operator[](const QString &section) {
    const auto entry = find_entry(sections_, section);
    if (entry != sections_.end())
        return entry->second;
    check_line(section);
    return sections_.emplace_back(section, KeyValues()).second;
}

} // namespace oxa
