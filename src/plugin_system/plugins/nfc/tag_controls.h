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

// What tabs of NFC modules have in common.
namespace nfc {

// By the number that a module gives them.
inline const QStringList TAG_TYPES = {"Mifare Classic", "NFC Forum Type 1", "NFC Forum Type 2", "NFC Forum Type 3",
                                      "NFC Forum Type 4"};

QString spaced_hex(std::span<const uint8_t> bytes); // "04 1F A2"
QFont page_font();                                  // of a fixed width

// A row of boxes for bytes in hexadecimal.
class HexBytes : public QWidget {
public:
    // The boxes are named "Byte 4", "Byte 5" and so on.
    HexBytes(const QString &name, int first, int count);

    uint8_t byte(int index) const;
    void set_byte(int index, uint8_t value);

private:
    std::vector<QSpinBox *> boxes_;
};

// The key that opens a page of a Mifare Classic tag.
class KeyRow : public QWidget {
public:
    KeyRow();

    int number() const; // KEY_A or KEY_B
    std::array<uint8_t, 6> key() const;

private:
    QComboBox *number_;
    HexBytes *key_;
};

// The bytes of a page, as rows of a form.
class PageBytes {
public:
    static constexpr int COUNT = 16;

    explicit PageBytes(QFormLayout *form);

    std::array<uint8_t, COUNT> get() const;
    // Takes what there is: a page may have fewer bytes, or more.
    void set(std::span<const uint8_t> bytes);
    void set_enabled(bool enabled);
    void show_first(int count);

private:
    static constexpr int PER_ROW = 4;

    std::vector<HexBytes *> rows_;
};

} // namespace nfc
