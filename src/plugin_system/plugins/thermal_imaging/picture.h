#pragma once

#include <array>
#include <optional>
#include <span>

#include <QImage>
#include <QObject>

namespace thermal_imaging {

// In camera pixels.
constexpr int IMAGE_WIDTH = 80, IMAGE_HEIGHT = 60;

// A region of interest, given by two opposite corner pixels in the order in which the user dragged them.
struct Roi {
    QPoint from{0, 0}, to{IMAGE_WIDTH - 1, IMAGE_HEIGHT - 1};

    using Corners = std::array<uint8_t, 4>;
    static Roi from_device(const Corners &corners);
    // Returns the upper left corner, then the lower right one, as the module expects.
    Corners for_device() const;
};

enum RoiKind { AGC_ROI, SPOTMETER_ROI };

// The latest camera image and its display settings, shared by all views.
class Picture : public QObject {
    Q_OBJECT

public:
    explicit Picture(QObject *parent);

    void set_palette(int index); // Standard, Greyscale, Hot Cold
    void set_smooth(bool smooth);
    void set_resolution(int resolution) { resolution_ = resolution; } // of the next temperature images
    void set_roi(RoiKind kind, const Roi &roi);

    void show_high_contrast_image(std::span<const uint8_t> greys);
    void show_temperature_image(std::span<const uint16_t> temperatures);
    // Keeps minimum_text() and maximum_text() for two temperature images, which may still have the old range.
    void wait_for_minmax() { wait_for_minmax_ = 2; }

    const QImage &image() const { return image_; } // pixels are palette indexes
    bool is_smooth() const { return smooth_; }
    bool is_high_contrast() const { return high_contrast_; }
    const std::optional<Roi> &roi(RoiKind kind) const { return rois_[kind]; }
    const QString &minimum_text() const { return minimum_text_; }
    const QString &maximum_text() const { return maximum_text_; }

    // The region that the user selects by dragging on a view.
    void set_selecting(std::optional<RoiKind> kind) { selecting_ = kind; }
    std::optional<RoiKind> selecting() const { return selecting_; }
    void end_selection() { emit selected(*selecting_, *rois_[*selecting_]); }

signals:
    void changed();
    void selected(thermal_imaging::RoiKind kind, const thermal_imaging::Roi &roi);

private:
    QImage image_{IMAGE_WIDTH, IMAGE_HEIGHT, QImage::Format_Indexed8};
    bool smooth_ = true;
    bool high_contrast_ = true;
    int resolution_ = 0;
    int wait_for_minmax_ = 2;
    QString minimum_text_, maximum_text_;
    std::array<std::optional<Roi>, 2> rois_;
    std::optional<RoiKind> selecting_;
};

// Converts to °C. value is in 1/10 or 1/100 K, depending on the resolution.
QString kelvin_to_degstr(int value, int resolution);

} // namespace thermal_imaging
