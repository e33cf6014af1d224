#include "widgets/render_widget.h"

#include <gmock/gmock.h>

#include <QScreen>
#include <QTemporaryDir>
#include <QtTest>

#include "core/resources.h"
#include "tests/support/soon.h"
#include "widgets/mesh.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::internal::CaptureStdout;
using testing::internal::GetCapturedStdout;

namespace {

class ModelFolder {
public:
    QString write(const QString &name, const QByteArray &content) const {
        QFile file(folder_.filePath(name));
        EXPECT_TRUE(file.open(QFile::WriteOnly) && file.write(content) == content.size());
        return file.fileName();
    }

    // Writes an image with two rows of one pixel each.
    void write_texture(const QString &name, const QColor &upper, const QColor &lower) const {
        QImage image(1, 2, QImage::Format_RGB32);
        image.setPixelColor(0, 0, upper);
        image.setPixelColor(0, 1, lower);
        EXPECT_TRUE(image.save(folder_.filePath(name)));
    }

private:
    QTemporaryDir folder_;
};

const QByteArray SQUARE = "mtllib square.mtl\n"
                          "v -1 -1 0\nv 1 -1 0\nv 1 1 0\nv -1 1 0\n"
                          "vt 0.5 0.1\nvt 0.5 0.9\nvn 0 0 1\n"
                          "usemtl square\n"
                          "f 1/1/1 2/1/1 3/2/1\nf 1/1/1 3/2/1 4/2/1\n";

} // namespace

TEST(Mesh, SharesRepeatedCornersAndFlipsTheTexture) {
    const ModelFolder folder;
    folder.write_texture("colors.png", Qt::red, Qt::blue);
    folder.write("square.mtl", "newmtl square\nKa 1 1 1\nKd 1 1 1\nmap_Ka colors.png\nmap_Kd colors.png\n");
    CaptureStdout();
    const Mesh mesh = read_mesh(folder.write("square.obj", SQUARE));
    EXPECT_EQ(GetCapturedStdout(), "");

    EXPECT_THAT(mesh.indices, ElementsAre(0, 1, 2, 0, 2, 3));
    ASSERT_EQ(mesh.vertices.size(), 4 * Mesh::STRIDE);
    EXPECT_THAT(std::vector(mesh.vertices.end() - Mesh::STRIDE, mesh.vertices.end()),
                ElementsAre(-1, 1, 0, 0, 0, 1, 0.5f, 0.9f));
    // Texture coordinates start at the bottom, so the rows are swapped.
    EXPECT_EQ(mesh.texture.pixelColor(0, 0), Qt::blue);
}

TEST(Mesh, BoundingBoxContainsTheOriginAndTheAxesStartOutsideIt) {
    const ModelFolder folder;
    Mesh mesh = read_mesh(folder.write("far.obj", "v 10 10 5\nv 20 10 5\nv 10 40 5\n"));
    EXPECT_EQ(mesh.center(), QVector3D(10, 20, 2.5));
    EXPECT_EQ(mesh.axes_start(), QVector3D(-2, -4, -0.5));

    append_axes(mesh);
    EXPECT_EQ(mesh.indices.size(), 3 * 8 * 3);
    ASSERT_EQ(mesh.vertices.size(), 3 * 6 * Mesh::STRIDE);
    // The far end of the x axis, whose length is half of the longest extent.
    EXPECT_THAT(std::vector(mesh.vertices.begin() + Mesh::STRIDE, mesh.vertices.begin() + 2 * Mesh::STRIDE),
                ElementsAre(20, testing::FloatEq(-3.99f), -0.5f, 1, 0, 0, 0, 0));
}

TEST(Mesh, SkipsLinesThatItCannotRead) {
    const struct {
        QByteArray line;
        const char *message;
    } cases[] = {
        {"o name", "Could not parse line o name"},
        {"v 1 2", "Could not parse line v 1 2"},
        {"v nan 0 0", "Could not parse line v nan 0 0"},
        {"f 1/1/1 2/1/1", "Could not parse line f"},
        {"f 1/1/1 2/1/1 3/1/1 4/1/1", "Could not parse line f"},
        {"f 1//1 2//1 3//1", "Could not parse line f"},
        {"f 0/1/1 2/1/1 3/1/1", "Could not parse line f"},
        {"f -1/1/1 2/1/1 3/1/1", "Could not parse line f"},
        {"f 1/1/1 2/1/1 5/1/1", "a corner that does not exist"},
        {"f 1/1/1 2/3/1 4/1/1", "a corner that does not exist"},
        {"f 1/1/2 2/1/1 4294967295/1/1", "a corner that does not exist"},
        {QByteArray("\0\xff\x80 \0", 5), "Could not parse line"},
        {"mtllib missing.mtl", "Could not open"},
    };
    const ModelFolder folder;
    folder.write("square.mtl", "newmtl first\nnewmtl square\nKd 0 1 0\nmap_Kd missing.png\n");
    for (const auto &[line, message] : cases) {
        CaptureStdout();
        const Mesh mesh = read_mesh(folder.write("broken.obj", line + "\n" + SQUARE));
        const std::string output = GetCapturedStdout();
        EXPECT_THAT(output, HasSubstr(message));
        EXPECT_THAT(output, HasSubstr("Only one material is supported for now."));
        EXPECT_EQ(mesh.indices.size(), 6) << line.toStdString();
        EXPECT_EQ(mesh.texture.pixelColor(0, 0), Qt::green);
    }
}

TEST(Mesh, ReadsTheModelsOfTheProgramWithoutWarnings) {
    for (const QString name : {"imu", "imu_v2", "imu_v3"}) {
        CaptureStdout();
        const Mesh mesh = read_mesh(get_resources_path(QString("plugin_system/plugins/%1/%1.obj").arg(name)).value());
        EXPECT_EQ(GetCapturedStdout(), "");
        EXPECT_GT(mesh.indices.size(), 100);
        EXPECT_GT(mesh.texture.width(), 100);
    }
}

TEST(RenderWidget, DrawsTheRotatedModelAlsoInAnotherWindow) {
    struct RotatedView : RenderWidget {
        using RenderWidget::RenderWidget;
        float angle = 0;
        QMatrix4x4 get_model_matrix() const override {
            QMatrix4x4 matrix = RenderWidget::get_model_matrix();
            matrix.rotate(angle, 0, 0, 1);
            return matrix;
        }
    };
    const ModelFolder folder;
    folder.write_texture("colors.png", Qt::red, Qt::blue);
    folder.write("square.mtl", "newmtl square\nmap_Kd colors.png\n");
    QWidget window;
    window.resize(200, 200);
    auto *view = new RotatedView(folder.write("square.obj", SQUARE), &window);
    if (!view->has_opengl())
        GTEST_SKIP() << "needs OpenGL";
    view->resize(200, 200);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));

    const auto is_red_above_blue = [&] {
        const QImage image = view->grab().toImage();
        const QColor above = image.pixelColor(100, 80), below = image.pixelColor(100, 120);
        return above.red() > 100 && above.blue() == 0 && below.blue() > 100 && below.red() == 0;
    };
    EXPECT_TRUE(is_red_above_blue());
    view->angle = 180;
    view->redraw();
    EXPECT_FALSE(is_red_above_blue());
    view->angle = 0;

    view->cleanup();
    QWidget other;
    other.resize(200, 200);
    view->setParent(&other);
    view->show();
    other.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&other));
    EXPECT_TRUE(is_red_above_blue());
}

// Without OpenGL, a QOpenGLWidget would keep its whole window from being repainted.
TEST(RenderWidget, DoesNotKeepItsWindowFromBeingRepainted) {
    QWidget window;
    window.resize(200, 200);
    RenderWidget view("/missing.obj", &window);
    view.setGeometry(0, 100, 200, 100);
    window.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&window));

    for (const QColor color : {Qt::red, Qt::green}) {
        window.setPalette(color);
        EXPECT_TRUE(soon([&] {
            return window.screen()->grabWindow(window.winId()).toImage().pixelColor(100, 50) ==
                   window.palette().color(QPalette::Window);
        }));
    }
}
