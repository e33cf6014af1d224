#include "widgets/readable_color.h"

#include <algorithm>
#include <cmath>

#include "widgets/utilities.h"

// Returns the perceived brightness, from 0 to 1.
static double luminance(const QColor &color) {
    const auto linear = [](double level) {
        return level <= 0.04045 ? level / 12.92 : std::pow((level + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(color.redF()) + 0.7152 * linear(color.greenF()) + 0.0722 * linear(color.blueF());
}

void set_text_color(QWidget *widget, const QString &color) {
    // Without the class name, the widget's context menu would be coloured, too.
    const QString style = "%1 { color: %2 }";
    set_style(widget, color.isEmpty() ? "" : style.arg(widget->metaObject()->className(), readable_name(color)));
}

QColor readable_color(const QColor &color, const QPalette &palette) {
    constexpr double BRIGHTEST_DARK = 0.18; // up to this brightness, white text is more readable than black
    constexpr double CONTRAST = 4.5;        // minimum for small text
    // Gives a contrast of 3 to white. The shade of a light window has no influence, so that red and the curves' colours
    // look the same in all of them.
    constexpr double BRIGHTEST_ON_LIGHT = 0.3;
    const double background = luminance(palette.color(QPalette::Window));
    QColor tone = color;
    if (background > BRIGHTEST_DARK) {
        while (luminance(tone) > BRIGHTEST_ON_LIGHT)
            tone = tone.darker(105);
        return tone;
    }
    for (double white = 0.1; luminance(tone) + 0.05 < CONTRAST * (background + 0.05) && white <= 1; white += 0.1) {
        const auto mix = [white](double level) { return std::min(std::lerp(level, 1.0, white), 1.0); };
        tone.setRgbF(mix(color.redF()), mix(color.greenF()), mix(color.blueF()));
    }
    return tone;
}

QString readable_name(const QString &color, const QPalette &palette) {
    const QColor tone = readable_color(QColor(color), palette);
    return tone == QColor(color) ? color : tone.name();
}
