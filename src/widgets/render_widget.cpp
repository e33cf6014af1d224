#include "widgets/render_widget.h"

#include <memory>

#include <QOffscreenSurface>
#include <QOpenGLBuffer>
#include <QOpenGLContext>
#include <QOpenGLFramebufferObject>
#include <QOpenGLFunctions>
#include <QOpenGLShaderProgram>
#include <QOpenGLTexture>
#include <QPainter>
#include <QRegularExpression>
#include <QVBoxLayout>

#include "core/resources.h"
#include "widgets/mesh.h"

namespace {

QMatrix4x4 projection(const QSize &size, float radius) {
    const float aspect = float(size.width()) / std::max(size.height(), 1);
    const float x = radius * std::max(aspect, 1.f), y = aspect >= 1 ? radius : radius / aspect;
    QMatrix4x4 matrix;
    matrix.frustum(-x, x, -y, y, 3 * radius, 5 * radius);
    return matrix;
}

// Resources on the graphics card. Must be created and destroyed while the context is current.
struct Scene {
    QOpenGLShaderProgram program;
    QOpenGLTexture texture;
    QOpenGLBuffer vertices{QOpenGLBuffer::VertexBuffer}, indices{QOpenGLBuffer::IndexBuffer};

    explicit Scene(const Mesh &mesh) : texture(mesh.texture, QOpenGLTexture::DontGenerateMipMaps) {
        add_shader(QOpenGLShader::Vertex, "shader.vert");
        add_shader(QOpenGLShader::Fragment, "shader.frag");
        program.link();
        texture.setMinMagFilters(QOpenGLTexture::Nearest, QOpenGLTexture::Nearest);
        texture.setWrapMode(QOpenGLTexture::ClampToEdge);
        fill(vertices, mesh.vertices);
        fill(indices, mesh.indices);
    }

    void add_shader(QOpenGLShader::ShaderType type, const QString &name) {
        if (const auto path = get_resources_path(name))
            program.addShaderFromSourceFile(type, *path);
    }

    template <class T> static void fill(QOpenGLBuffer &buffer, const std::vector<T> &data) {
        buffer.create();
        buffer.bind();
        buffer.allocate(data.data(), data.size() * sizeof(T));
        buffer.release();
    }
};

} // namespace

// Renders off-screen and copies the image into the window. With a QOpenGLWidget, the whole window would use OpenGL from
// the start, and loading the library would double the memory that the program needs for its first window.
class RenderWidget::Canvas : public QWidget, private QOpenGLFunctions {
public:
    Canvas(RenderWidget *view, Mesh mesh) : QWidget(view), view_(view), mesh_(std::move(mesh)) {
        context_.create();
        surface_.setFormat(context_.format());
        surface_.create();
        setAttribute(Qt::WA_OpaquePaintEvent);
    }

    ~Canvas() override { cleanup(); }

    void cleanup() {
        if (!scene_)
            return;
        context_.makeCurrent(&surface_);
        scene_.reset();
        frame_.reset();
        context_.doneCurrent();
    }

protected:
    void paintEvent(QPaintEvent *) override {
        QPainter painter(this);
        painter.fillRect(rect(), BACKGROUND);
        if (!context_.makeCurrent(&surface_))
            return;
        initializeOpenGLFunctions();
        const QSize pixels = size() * devicePixelRatioF();
        if (!frame_ || frame_->size() != pixels) {
            QOpenGLFramebufferObjectFormat format;
            format.setAttachment(QOpenGLFramebufferObject::Depth);
            if (!is_software())
                format.setSamples(16); // anti-aliasing would double the work of a software renderer
            frame_ = std::make_unique<QOpenGLFramebufferObject>(pixels, format);
        }
        frame_->bind();
        draw(pixels);
        frame_->release();
        painter.drawImage(rect(), frame_->toImage());
        context_.doneCurrent();
    }

private:
    // Returns whether the CPU renders, as with Mesa's "llvmpipe" and "softpipe" and Windows' "GDI Generic".
    bool is_software() {
        const auto *renderer = reinterpret_cast<const char *>(glGetString(GL_RENDERER));
        return QString(renderer).contains(QRegularExpression("llvmpipe|softpipe|software|GDI Generic|Basic Render",
                                                             QRegularExpression::CaseInsensitiveOption));
    }

    void draw(const QSize &pixels) {
        glViewport(0, 0, pixels.width(), pixels.height());
        glClearColor(float(BACKGROUND.redF()), float(BACKGROUND.greenF()), float(BACKGROUND.blueF()), 1);
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        if (!scene_)
            scene_ = std::make_unique<Scene>(mesh_);
        if (!scene_->program.isLinked())
            return;
        glEnable(GL_DEPTH_TEST);
        glEnable(GL_CULL_FACE);

        const float radius = view_->bounding_sphere_radius_;
        const QMatrix4x4 model = view_->get_model_matrix();
        auto &program = scene_->program;
        program.bind();
        program.setUniformValue("mvp_matrix", projection(pixels, radius) * view_->get_view_matrix() * model);
        program.setUniformValue("model_matrix", model);
        program.setUniformValue("normal_matrix", model.inverted().transposed());
        program.setUniformValue("texture", 0);
        program.setUniformValue("light_pos", QVector3D(10, 10, 10) * radius);
        program.setUniformValue("light_color", QVector3D(1, 1, 1));

        scene_->texture.bind(0);
        scene_->vertices.bind();
        scene_->indices.bind();
        set_attribute("a_position", 0, 3);
        set_attribute("a_normal", Mesh::NORMAL, 3);
        set_attribute("a_texcoord", Mesh::TEXTURE_COORDINATE, 2);
        glDrawElements(GL_TRIANGLES, mesh_.indices.size(), GL_UNSIGNED_INT, nullptr);
        scene_->indices.release();
        scene_->vertices.release();
        scene_->texture.release();
        program.release();
    }

    void set_attribute(const char *name, int offset, int size) {
        scene_->program.enableAttributeArray(name);
        scene_->program.setAttributeBuffer(name, GL_FLOAT, offset * sizeof(float), size, Mesh::STRIDE * sizeof(float));
    }

    static constexpr QColor BACKGROUND{217, 217, 217};

    RenderWidget *view_;
    Mesh mesh_;
    QOpenGLContext context_;
    QOffscreenSurface surface_;
    std::unique_ptr<Scene> scene_; // like frame_, must be destroyed before context_
    std::unique_ptr<QOpenGLFramebufferObject> frame_;
};

RenderWidget::RenderWidget(const QString &obj_path, QWidget *parent) : QWidget(parent), obj_path_(obj_path) {}

bool RenderWidget::has_opengl() {
    static const bool has = [] {
        QOpenGLContext context;
        return context.create() && (context.isOpenGLES() || context.format().majorVersion() >= 2);
    }();
    return has;
}

void RenderWidget::showEvent(QShowEvent *event) {
    QWidget::showEvent(event);
    if (canvas_ || !has_opengl())
        return;
    Mesh mesh = read_mesh(obj_path_);
    model_offset_ = -mesh.center();
    bounding_sphere_radius_ = mesh.axes_start().length();
    append_axes(mesh);

    canvas_ = new Canvas(this, std::move(mesh));
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(canvas_);
}

void RenderWidget::redraw() {
    if (canvas_)
        canvas_->update();
}

void RenderWidget::cleanup() {
    if (canvas_)
        canvas_->cleanup();
}

QMatrix4x4 RenderWidget::get_model_matrix() const {
    QMatrix4x4 matrix;
    matrix.translate(model_offset_);
    return matrix;
}

QMatrix4x4 RenderWidget::get_view_matrix() const {
    QMatrix4x4 matrix;
    matrix.translate(0, 0, -4 * bounding_sphere_radius_);
    return matrix;
}
