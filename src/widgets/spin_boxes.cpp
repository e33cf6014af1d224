#include "widgets/spin_boxes.h"

#include <algorithm>

#include "widgets/digit_groups.h"

namespace {

// Updates the shown text and the size hint. Qt has no function for that, but setting the prefix does both.
void refresh_text(QSpinBox *spin) {
    spin->setPrefix(spin->prefix());
}

bool is_hex_digit(QChar c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f');
}

} // namespace

SpinBoxHex::SpinBoxHex(QWidget *parent, int default_value, int digit_block_size)
    : QSpinBox(parent), digit_block_size_(digit_block_size) {
    setValue(default_value);
    refresh_text(this);
}

void SpinBoxHex::enable_hex_mode(int digit_block_size) {
    digit_block_size_ = digit_block_size;
    hex_mode_enabled_ = true;
    refresh_text(this);
}

void SpinBoxHex::disable_hex_mode() {
    hex_mode_enabled_ = false;
    refresh_text(this);
}

QString SpinBoxHex::textFromValue(int value) const {
    if (!hex_mode_enabled_)
        return QSpinBox::textFromValue(value);
    const QString digits = QString::number(value, 16).toUpper();
    const int blocks = (digits.size() + digit_block_size_ - 1) / digit_block_size_;
    return group_digits(digits.rightJustified(blocks * digit_block_size_, '0'), digit_block_size_);
}

int SpinBoxHex::valueFromText(const QString &text) const {
    if (!hex_mode_enabled_)
        return QSpinBox::valueFromText(text);
    // Eight digits can exceed the range of int.
    return int(std::min(without_spaces(text).toLongLong(nullptr, 16), qint64(maximum())));
}

QValidator::State SpinBoxHex::validate(QString &text, int &position) const {
    if (!hex_mode_enabled_)
        return QSpinBox::validate(text, position);
    const QString digits = without_spaces(text);
    if (digits.size() > 8 || !std::all_of(digits.begin(), digits.end(), is_hex_digit))
        return QValidator::Invalid;
    return digits.isEmpty() ? QValidator::Intermediate : QValidator::Acceptable;
}

void LeadingZeroSpinBox::use_leading_zeros(int digits) {
    leading_zeros_ = digits;
    refresh_text(this);
}

QString LeadingZeroSpinBox::textFromValue(int value) const {
    return QString::asprintf("%0*d", leading_zeros_, value);
}
