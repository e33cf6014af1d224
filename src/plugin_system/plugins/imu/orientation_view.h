#pragma once

#include <optional>

#include <QQuaternion>

#include "widgets/render_widget.h"

namespace imu {

// Shows a 3D model that follows the rotation of the board since save_orientation(). Until then, it doesn't move.
class OrientationView final : public RenderWidget {
public:
    explicit OrientationView(const QString &kind); // e.g. "imu_v2"

    void save_orientation(); // saves the next one passed to update_orientation()
    void update_orientation(const QQuaternion &orientation);
    void copy_saved_orientation(const OrientationView &other);
    bool has_saved_orientation() const { return saved_.orientation.has_value(); }
    const QQuaternion &rotation() const { return rotation_; } // since the saved orientation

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
