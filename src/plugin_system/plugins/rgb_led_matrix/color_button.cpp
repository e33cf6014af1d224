#include "plugin_system/plugins/rgb_led_matrix/color_button.h"

#include <utility>

#include <QColorDialog>

#include "widgets/color_icon.h"

namespace rgb_led_matrix {

QColorButton::QColorButton(const QColor &color, QWidget *parent) : QPushButton(parent) {
    set_color(color);
    connect(this, &QPushButton::clicked, this, &QColorButton::choose);
}

void QColorButton::set_color(const QColor &color) {
    if (std::exchange(color_, color) == color)
        return;
    setIcon(color_icon(color));
    setText(color.name());
    emit colorChanged(color);
}

void QColorButton::choose() {
    auto *dialog = new QColorDialog(color_, this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    connect(dialog, &QColorDialog::colorSelected, this, &QColorButton::set_color);
    dialog->open();
}

} // namespace rgb_led_matrix
