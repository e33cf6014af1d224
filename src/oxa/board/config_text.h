#pragma once

#include <optional>
#include <utility>
#include <vector>

#include <QStringList>

// Configuration files of the board. Keys are in lower case and keep their order; values are taken as they stand.
namespace oxa {

// Lines such as "listen.address = 0.0.0.0".
class KeyValues {
public:
    // Lines without "=" and comments are left out. Nothing if a key stands there twice.
    static std::optional<KeyValues> parse(const QString &text);
    QString to_text() const;

    bool contains(const QString &key) const;
    QString value(const QString &key, const QString &fallback = {}) const;
    void set(const QString &key, const QString &value); // throws for a text that would make lines of its own
    void remove(const QString &key);

    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }

private:
    friend class ConfigText;

    std::vector<std::pair<QString, QString>> entries_;
};

// The same with sections: "[Settings]".
class ConfigText {
public:
    // Nothing if a line can't be read, or a section or a key in it stands there twice.
    static std::optional<ConfigText> parse(const QString &text);
    QString to_text() const;

    QStringList sections() const;
    const KeyValues *find(const QString &section) const; // nothing if there is none
    KeyValues &operator[](const QString &section);       // adds it if there is none; throws as KeyValues::set()

private:
    std::vector<std::pair<QString, KeyValues>> sections_;
};

} // namespace oxa
