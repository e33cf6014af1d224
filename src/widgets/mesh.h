#pragma once

#include <cstdint>
#include <vector>

#include <QImage>
#include <QVector3D>

// A textured triangle mesh with the vertex layout that the graphics card gets: position, normal, texture coordinate.
struct Mesh {
    static constexpr int NORMAL = 3, TEXTURE_COORDINATE = 6, STRIDE = 8;

    std::vector<float> vertices;
    std::vector<std::uint32_t> indices;
    // The bounding box always contains the origin.
    QVector3D minimum, maximum;
    QImage texture;

    QVector3D center() const { return (minimum + maximum) / 2; }
    // Just outside the corner of the bounding box.
    QVector3D axes_start() const { return minimum - 0.1f * (maximum - minimum); }
};

// Reads a Wavefront OBJ file with the material it names. What can't be read is reported on standard output and left
// out, down to an empty mesh for a missing file.
Mesh read_mesh(const QString &obj_path);

// Appends the x, y and z axes as red, green and blue prisms. They carry their colour in place of the normal, and the
// texture coordinate (0, 0).
void append_axes(Mesh &mesh);
