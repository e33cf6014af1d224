#include "widgets/digit_validators.h"

#include <algorithm>

#include "widgets/digit_groups.h"

QValidator::State DigitValidator::validate(QString &text, int &) const {
    text = text.toUpper();
    const QString digits = without_spaces(text);
    const bool too_long = rules_.max_digits >= 0 && digits.size() > rules_.max_digits;
    if (too_long || !std::all_of(digits.begin(), digits.end(), [&](QChar c) { return rules_.digits.contains(c); }))
        return Invalid;
    if (text.isEmpty())
        return rules_.accepts_empty ? Acceptable : Intermediate;

    QString grouped = text;
    fixup(grouped);
    return text == grouped ? Acceptable : Intermediate;
}

void DigitValidator::fixup(QString &text) const {
    QString digits = without_spaces(text);
    const int in_last_group = digits.size() % rules_.group_size;
    if (rules_.pads_last_group && in_last_group > 0)
        digits.insert(digits.size() - in_last_group, QString(rules_.group_size - in_last_group, '0'));
    text = group_digits(digits, rules_.group_size);
}

QByteArray parse_hex(QString text) {
    HexValidator().fixup(text);
    return QByteArray::fromHex(text.toLatin1());
}
