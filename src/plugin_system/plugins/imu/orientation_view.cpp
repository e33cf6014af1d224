#include "plugin_system/plugins/imu/orientation_view.h"

#include "core/resources.h"
#include "plugin_system/main_window_services.h"

namespace imu {

OrientationView::OrientationView(const QString &kind)
    : RenderWidget(get_resources_path("plugin_system/plugins/" + kind + '/' + kind + ".obj").value_or(QString())) {}

void OrientationView::showEvent(QShowEvent *event) {
    RenderWidget::showEvent(event);
    MainWindowServices *window = get_main_window();
    if (!std::exchange(shown_before_, true) && !has_opengl() && window)
        window->show_status(NO_OPENGL);
}

void OrientationView::save_orientation() {
    saved_.pending = true;
}

void OrientationView::update_orientation(const QQuaternion &orientation) {
    if (std::exchange(saved_.pending, false))
        saved_.orientation = orientation;
    if (!saved_.orientation)
        return;
    rotation_ = saved_.orientation->conjugated() * orientation;
    redraw();
}

void OrientationView::copy_saved_orientation(const OrientationView &other) {
    saved_ = other.saved_;
}

QMatrix4x4 OrientationView::get_model_matrix() const {
    QMatrix4x4 matrix = RenderWidget::get_model_matrix();
    matrix.rotate(rotation_);
    return matrix;
}

} // namespace imu
