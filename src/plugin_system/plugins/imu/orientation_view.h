#pragma once

#include <optional>

#include <QQuaternion>

#include "widgets/render_widget.h"

namespace imu {

// The model of a board, which turns as the board does since its orientation was saved. Until then it stands still.
class OrientationView final : public RenderWidget {
public:
    explicit OrientationView(const QString &kind); // "imu_v2"

    void save_orientation(); // the next one, which the board then has on the screen
    void update_orientation(const QQuaternion &orientation);
    void copy_saved_orientation(const OrientationView &other);
    bool has_saved_orientation() const { return saved_.orientation.has_value(); }
    const QQuaternion &rotation() const { return rotation_; } // since then

protected:
    void showEvent(QShowEvent *event) override;
    QMatrix4x4 get_model_matrix() const override;

private:
    struct Saved {
        bool pending = false;
        std::optional<QQuaternion> orientation;
    };

    bool shown_before_ = false;
    Saved saved_;
    QQuaternion rotation_;
};

} // namespace imu
