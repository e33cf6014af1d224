#pragma once

#include <QMatrix4x4>
#include <QWidget>

// Shows a textured model and its axes in front of a fixed camera. A subclass turns the model: it overrides
// get_model_matrix and calls redraw when the orientation changes.
class RenderWidget : public QWidget {
public:
    explicit RenderWidget(const QString &obj_path, QWidget *parent = nullptr);

    // Some remote desktops have no OpenGL. The view stays empty there; whoever made it tells the user, with this text.
    // The first question loads the library, so ask when a view is shown.
    static constexpr const char *NO_OPENGL = "OpenGL library not found. Disabling 3D view.";
    static bool has_opengl();

    void redraw();
    // Releases everything on the graphics card; the next repaint brings it back.
    void cleanup();

protected:
    void showEvent(QShowEvent *event) override;
    virtual QMatrix4x4 get_model_matrix() const;
    QMatrix4x4 get_view_matrix() const;

private:
    class Canvas;

    const QString obj_path_;
    QVector3D model_offset_;
    float bounding_sphere_radius_ = 0;
    Canvas *canvas_ = nullptr; // made when the view is first shown
};
