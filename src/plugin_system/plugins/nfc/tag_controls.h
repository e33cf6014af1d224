#pragma once

#include <array>
#include <span>
#include <vector>

#include <QFont>
#include <QStringList>
#include <QWidget>

class QComboBox;
class QFormLayout;
class QSpinBox;

// Shared by the tabs of NFC modules.
namespace nfc {

// In the order of the numbers that the modules use.
inline const QStringList TAG_TYPES = {"Mifare Classic", "NFC Forum Type 1", "NFC Forum Type 2", "NFC Forum Type 3",
                                      "NFC Forum Type 4"};

QString spaced_hex(std::span<const uint8_t> bytes); // "04 1F A2"
QFont page_font();                                  // monospaced

// A row of spin boxes for hexadecimal bytes.
class HexBytes : public QWidget {
public:
    // ("Byte", 4, 2) makes the boxes "Byte 4" and "Byte 5".
    HexBytes(const QString &name, int first, int count);

    uint8_t byte(int index) const;
    void set_byte(int index, uint8_t value);

private:
    std::vector<QSpinBox *> boxes_;
};

// Inputs for the key to a page of a Mifare Classic tag.
class KeyRow : public QWidget {
public:
    KeyRow();

    int number() const; // KEY_A or KEY_B
    std::array<uint8_t, 6> key() const;

private:
    QComboBox *number_;
    HexBytes *key_;
};

// Form rows for the bytes of a page.
class PageBytes {
public:
    static constexpr int COUNT = 16;

    explicit PageBytes(QFormLayout *form);

    std::array<uint8_t, COUNT> get() const;
    // Sets the first bytes.size() bytes, at most COUNT.
    void set(std::span<const uint8_t> bytes);
    void set_enabled(bool enabled);
    void show_first(int count);

private:
    static constexpr int PER_ROW = 4;

    std::vector<HexBytes *> rows_;
};

} // namespace nfc
