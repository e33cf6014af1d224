#pragma once

#include <QByteArray>
#include <QString>
#include <QValidator>

// Accepts groups of digits with single spaces between them, and regroups the digits when editing ends.
class DigitValidator : public QValidator {
public:
    State validate(QString &text, int &position) const override;
    void fixup(QString &text) const override;

protected:
    struct Rules {
        QString digits;
        int max_digits; // negative: unlimited
        int group_size;
        bool pads_last_group; // with leading zeros
        bool accepts_empty;
    };
    DigitValidator(Rules rules, QObject *parent) : QValidator(parent), rules_(std::move(rules)) {}

private:
    Rules rules_;
};

// Accepts bytes as hexadecimal digits, such as "01 02 0A", and converts them to upper case.
class HexValidator : public DigitValidator {
public:
    explicit HexValidator(int max_bytes = -1, int digit_group_size = 2, QObject *parent = nullptr)
        : DigitValidator({"0123456789ABCDEF", 2 * max_bytes, digit_group_size, true, max_bytes == 0}, parent) {}
};

// Parses the text of a field with a HexValidator. The last byte may consist of a single digit.
QByteArray parse_hex(QString text);

// Accepts bits, such as "1010 01".
class BinValidator : public DigitValidator {
public:
    explicit BinValidator(int max_bits = -1, int bit_group_size = 4, QObject *parent = nullptr)
        : DigitValidator({"01", max_bits, bit_group_size, false, true}, parent) {}
};
