#include "plugin_system/plugins/thermal_imaging/picture.h"

#include <algorithm>
#include <cmath>

#include "bindings/quorblet_thermal_imaging.h"
#include "core/numbers.h"

namespace thermal_imaging {

static QVector<QRgb> make_palette(int index) {
    QVector<QRgb> palette(256);
    for (int x = 0; x < palette.size(); ++x) {
        const double t = x / 255.0;
        const auto level = [](double part) { return int(std::lround(255 * std::max(0.0, part))); };
        if (index == 0)
            palette[x] = qRgb(level(std::sqrt(t)), level(t * t * t), level(std::sin(2 * M_PI * t)));
        else if (index == 1)
            palette[x] = qRgb(x, x, x);
        else
            palette[x] = x < 32 ? qRgb(0, 0, 255) : x < 224 ? qRgb(0, 0, 0) : qRgb(255, 0, 0);
    }
    return palette;
}

Roi Roi::from_device(const Corners &corners) {
    return {{corners[0], corners[1]}, {corners[2], corners[3]}};
}

Roi::Corners Roi::for_device() const {
    const auto sorted = [](int a, int b) {
        const auto [first, last] = std::minmax(a, b);
        return std::pair(first == last ? std::max(0, first - 1) : first, std::max(1, last));
    };
    const auto [left, right] = sorted(from.x(), to.x());
    const auto [top, bottom] = sorted(from.y(), to.y());
    return {uint8_t(left), uint8_t(top), uint8_t(right), uint8_t(bottom)};
}

Picture::Picture(QObject *parent) : QObject(parent) {
    image_.setColorTable(make_palette(0));
    image_.fill(0);
}

void Picture::set_palette(int index) {
    image_.setColorTable(make_palette(index));
    emit changed();
}

void Picture::set_smooth(bool smooth) {
    smooth_ = smooth;
    emit changed();
}

void Picture::set_roi(RoiKind kind, const Roi &roi) {
    rois_[kind] = roi;
    emit changed();
}

void Picture::show_high_contrast_image(std::span<const uint8_t> greys) {
    high_contrast_ = true;
    for (int row = 0; row < IMAGE_HEIGHT; ++row)
        std::ranges::copy(greys.subspan(size_t(row * IMAGE_WIDTH), IMAGE_WIDTH), image_.scanLine(row));
    minimum_text_.clear();
    maximum_text_.clear();
    wait_for_minmax();
    emit changed();
}

void Picture::show_temperature_image(std::span<const uint16_t> temperatures) {
    high_contrast_ = false;
    const auto [minimum, maximum] = std::ranges::minmax(temperatures);
    const int range = std::max(1, maximum - minimum); // all pixels may be equal
    for (int row = 0; row < IMAGE_HEIGHT; ++row)
        std::ranges::transform(temperatures.subspan(size_t(row * IMAGE_WIDTH), IMAGE_WIDTH), image_.scanLine(row),
                               [&](int temperature) { return uint8_t((temperature - minimum) * 255 / range); });
    if (wait_for_minmax_ > 0) {
        --wait_for_minmax_;
    } else {
        minimum_text_ = "min: " + kelvin_to_degstr(minimum, resolution_) + " °C";
        maximum_text_ = "max: " + kelvin_to_degstr(maximum, resolution_) + " °C";
    }
    emit changed();
}

QString kelvin_to_degstr(int value, int resolution) {
    const int divisor = resolution == QuorbletThermalImaging::RESOLUTION_0_TO_6553_KELVIN ? 10 : 100;
    return fixed(double(value) / divisor - 273.15, 2);
}

} // namespace thermal_imaging
