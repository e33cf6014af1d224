#include "plugin_system/plugins/nfc/tag_controls.h"

#include <QHBoxLayout>

#include "widgets/controls.h"
#include "widgets/spin_boxes.h"
#include "widgets/value_control.h"

namespace nfc {

QString spaced_hex(std::span<const uint8_t> bytes) {
    return QByteArray(reinterpret_cast<const char *>(bytes.data()), int(bytes.size())).toHex(' ').toUpper();
}

QFont page_font() {
    QFont font("Courier New");
    font.setStyleHint(QFont::Monospace); // if Courier New isn't installed
    return font;
}

static QHBoxLayout *row_of(QWidget *widget) {
    widget->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    auto *row = new QHBoxLayout(widget);
    row->setContentsMargins(0, 0, 0, 0);
    return row;
}

HexBytes::HexBytes(const QString &name, int first, int count) {
    QHBoxLayout *row = row_of(this);
    for (int i = first; i < first + count; ++i) {
        auto *box = named(new SpinBoxHex, QString("%1 %2").arg(name).arg(i));
        box->setRange(0, 255);
        row->addWidget(box);
        boxes_.push_back(box);
    }
    setFocusProxy(boxes_.front());
}

uint8_t HexBytes::byte(int index) const {
    return uint8_t(boxes_.at(size_t(index))->value());
}

void HexBytes::set_byte(int index, uint8_t value) {
    boxes_.at(size_t(index))->setValue(value);
}

KeyRow::KeyRow() : number_(named(choice({"A", "B"}), "Key")), key_(new HexBytes("Key Byte", 0, 6)) {
    QHBoxLayout *row = row_of(this);
    row->addWidget(number_);
    row->addWidget(key_);
    setFocusProxy(number_);
}

int KeyRow::number() const {
    return number_->currentData().toInt();
}

std::array<uint8_t, 6> KeyRow::key() const {
    std::array<uint8_t, 6> key;
    for (size_t i = 0; i < key.size(); ++i)
        key[i] = key_->byte(int(i));
    return key;
}

PageBytes::PageBytes(QFormLayout *form) {
    for (int first = 0; first < COUNT; first += PER_ROW)
        rows_.push_back(add_row(form, QString("Byte %1-%2:").arg(first).arg(first + PER_ROW - 1),
                                new HexBytes("Byte", first, PER_ROW)));
}

std::array<uint8_t, PageBytes::COUNT> PageBytes::get() const {
    std::array<uint8_t, COUNT> bytes;
    for (int i = 0; i < COUNT; ++i)
        bytes[size_t(i)] = rows_[size_t(i / PER_ROW)]->byte(i % PER_ROW);
    return bytes;
}

void PageBytes::set(std::span<const uint8_t> bytes) {
    for (int i = 0; i < COUNT && i < int(bytes.size()); ++i)
        rows_[size_t(i / PER_ROW)]->set_byte(i % PER_ROW, bytes[size_t(i)]);
}

void PageBytes::set_enabled(bool enabled) {
    for (HexBytes *row : rows_)
        row->setEnabled(enabled);
}

void PageBytes::show_first(int count) {
    for (size_t i = 0; i < rows_.size(); ++i)
        show_row(rows_[i], int(i) * PER_ROW < count);
}

} // namespace nfc
