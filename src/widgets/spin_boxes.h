#pragma once

#include <QSpinBox>

// A spin box for hexadecimal numbers, whose digits are shown in blocks: 0x123 is "01 23".
class SpinBoxHex : public QSpinBox {
    Q_OBJECT

public:
    explicit SpinBoxHex(QWidget *parent = nullptr, int default_value = 0, int digit_block_size = 2);

    void enable_hex_mode() { enable_hex_mode(digit_block_size_); }
    void enable_hex_mode(int digit_block_size);
    void disable_hex_mode(); // turns it into an ordinary decimal spin box

protected:
    QString textFromValue(int value) const override;
    int valueFromText(const QString &text) const override;
    QValidator::State validate(QString &text, int &position) const override;

private:
    int digit_block_size_;
    bool hex_mode_enabled_ = true;
};

// Pads its value with zeros: 7 is shown as "07" after use_leading_zeros(2).
class LeadingZeroSpinBox : public QSpinBox {
    Q_OBJECT

public:
    explicit LeadingZeroSpinBox(QWidget *parent = nullptr) : QSpinBox(parent) {}

    void use_leading_zeros(int digits);

protected:
    QString textFromValue(int value) const override;

private:
    int leading_zeros_ = 6;
};
