#pragma once

#include <cstdint>
#include <vector>

#include <QImage>
#include <QVector3D>

// A textured triangle mesh. Each vertex consists of a position, a normal and a texture coordinate.
struct Mesh {
    static constexpr int NORMAL = 3, TEXTURE_COORDINATE = 6, STRIDE = 8;

    std::vector<float> vertices;
    std::vector<std::uint32_t> indices;
    // Corners of the bounding box, which always contains the origin.
    QVector3D minimum, maximum;
    QImage texture;

    QVector3D center() const { return (minimum + maximum) / 2; }
    // Returns a point just outside the minimum corner of the bounding box.
    QVector3D axes_start() const { return minimum - 0.1f * (maximum - minimum); }
};

// Reads a Wavefront OBJ file and its material. Parts that can't be read are reported on standard output and skipped. A
// missing file gives an empty mesh.
Mesh read_mesh(const QString &obj_path);

// Appends the x, y and z axes as red, green and blue prisms. Their vertices have a colour instead of a normal. The
// shader recognises them by their texture coordinate (0, 0).
void append_axes(Mesh &mesh);
