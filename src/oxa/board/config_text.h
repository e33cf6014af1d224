#pragma once

#include <optional>
#include <utility>
#include <vector>

#include <QStringList>

// Configuration files of the board. Keys are converted to lower case and keep their order. Values are taken literally.
namespace oxa {

// Lines such as "listen.address = 0.0.0.0".
class KeyValues {
public:
    // Skips comments and lines without "=". Returns nullopt if a key is empty or occurs twice.
    static std::optional<KeyValues> parse(const QString &text);
    QString to_text() const;

    bool contains(const QString &key) const;
    QString value(const QString &key, const QString &fallback = {}) const;
    void set(const QString &key, const QString &value); // throws std::invalid_argument for control characters
    void remove(const QString &key);

    auto begin() const { return entries_.begin(); }
    auto end() const { return entries_.end(); }

private:
    friend class ConfigText;

    std::vector<std::pair<QString, QString>> entries_;
};

// Key-value pairs in sections such as "[Settings]".
class ConfigText {
public:
    // Returns nullopt if a line can't be parsed, or if a section or one of its keys occurs twice.
    static std::optional<ConfigText> parse(const QString &text);
    QString to_text() const;

    QStringList sections() const;
    const KeyValues *find(const QString &section) const; // null if there is none
    KeyValues &operator[](const QString &section);       // adds a missing section; throws like KeyValues::set()

private:
    std::vector<std::pair<QString, KeyValues>> sections_;
};

} // namespace oxa
