#pragma once

#include <QMatrix4x4>
#include <QWidget>

// Shows a textured model and its axes in front of a fixed camera. To rotate the model, override get_model_matrix() and
// call redraw() whenever the orientation changes.
class RenderWidget : public QWidget {
public:
    explicit RenderWidget(const QString &obj_path, QWidget *parent = nullptr);

    // Some remote desktops have no OpenGL. The view then stays empty, and its owner has to show this text to the user.
    // The first call of has_opengl() loads the library, so don't call it before the view is shown.
    static constexpr const char *NO_OPENGL = "OpenGL library not found. Disabling 3D view.";
    static bool has_opengl();

    void redraw();
    // Releases all resources on the graphics card. The next repaint creates them again.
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
    Canvas *canvas_ = nullptr; // null until the view is first shown
};
