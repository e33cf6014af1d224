#include "widgets/mesh.h"

#include <array>
#include <cmath>
#include <iostream>
#include <map>
#include <optional>

#include <QColor>
#include <QFile>
#include <QFileInfo>
#include <QMatrix4x4>

namespace {

void report(const std::string &text) {
    std::cout << text << std::endl;
}

// Passes the keyword and the remaining text of each line to parse, which returns false if it can't read them.
template <class Parser> void parse_lines(const QString &path, Parser parse) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) {
        report("Could not open " + path.toStdString());
        return;
    }
    while (!file.atEnd()) {
        const QByteArray line = file.readLine().trimmed();
        if (line.isEmpty())
            continue;
        const int blank = line.indexOf(' ');
        if (blank < 0 || !parse(line.left(blank), line.mid(blank + 1)))
            report("Could not parse line " + line.toStdString());
    }
}

template <int N> std::optional<std::array<float, N>> parse_numbers(const QByteArray &text) {
    const auto fields = text.split(' ');
    if (fields.size() < N)
        return {};
    std::array<float, N> numbers;
    for (int i = 0; i < N; ++i) {
        bool ok;
        numbers[i] = fields[i].toFloat(&ok);
        if (!ok || !std::isfinite(numbers[i]))
            return {};
    }
    return numbers;
}

template <int N> bool append_numbers(std::vector<std::array<float, N>> &list, const QByteArray &text) {
    const auto numbers = parse_numbers<N>(text);
    if (numbers)
        list.push_back(*numbers);
    return numbers.has_value();
}

// Indices of position, texture coordinate and normal, starting at 0.
using Corner = std::array<std::uint32_t, 3>;

bool append_triangle(std::vector<Corner> &corners, const QByteArray &text) {
    const auto fields = text.split(' ');
    if (fields.size() != 3)
        return false;
    std::array<Corner, 3> triangle;
    for (int i = 0; i < 3; ++i) {
        const auto indices = fields[i].split('/');
        if (indices.size() != 3)
            return false;
        for (int j = 0; j < 3; ++j) {
            const std::uint32_t index = indices[j].toUInt();
            if (index == 0)
                return false;
            triangle[i][j] = index - 1;
        }
    }
    corners.insert(corners.end(), triangle.begin(), triangle.end());
    return true;
}

QImage single_pixel(const QColor &color) {
    QImage image(1, 1, QImage::Format_RGB32);
    image.fill(color);
    return image;
}

QImage read_texture(const QString &mtl_path) {
    const QString folder = QFileInfo(mtl_path).path() + "/";
    bool has_material = false;
    QColor diffuse = Qt::white;
    QString ambient_map, diffuse_map;
    parse_lines(mtl_path, [&](const QByteArray &keyword, const QByteArray &text) {
        if (keyword == "newmtl") {
            if (has_material)
                report("Only one material is supported for now.");
            has_material = true;
            diffuse = Qt::white;
            ambient_map.clear();
            diffuse_map.clear();
        } else if (keyword == "Kd") {
            const auto color = parse_numbers<3>(text);
            if (!color)
                return false;
            const auto [r, g, b] = *color;
            diffuse.setRgbF(std::clamp(r, 0.f, 1.f), std::clamp(g, 0.f, 1.f), std::clamp(b, 0.f, 1.f));
        } else if (keyword == "map_Ka") {
            ambient_map = folder + QString::fromUtf8(text);
        } else if (keyword == "map_Kd") {
            diffuse_map = folder + QString::fromUtf8(text);
        } else if (keyword != "Ka") {
            return false;
        }
        return true;
    });
    if (!ambient_map.isEmpty() && !diffuse_map.isEmpty() && ambient_map != diffuse_map)
        report("Diffuse and ambient map are not the same texture. This is not supported.");

    const QImage texture = diffuse_map.isEmpty() ? QImage() : QImage(diffuse_map);
    return texture.isNull() ? single_pixel(diffuse) : texture.mirrored();
}

} // namespace

Mesh read_mesh(const QString &obj_path) {
    Mesh mesh;
    mesh.texture = single_pixel(Qt::white);
    std::vector<std::array<float, 3>> positions, normals;
    std::vector<std::array<float, 2>> texture_coordinates;
    std::vector<Corner> corners;
    parse_lines(obj_path, [&](const QByteArray &keyword, const QByteArray &text) {
        if (keyword == "v")
            return append_numbers<3>(positions, text);
        if (keyword == "vn")
            return append_numbers<3>(normals, text);
        if (keyword == "vt")
            return append_numbers<2>(texture_coordinates, text);
        if (keyword == "f")
            return append_triangle(corners, text);
        if (keyword == "mtllib")
            mesh.texture = read_texture(QFileInfo(obj_path).path() + "/" + QString::fromUtf8(text));
        return keyword == "mtllib" || keyword == "usemtl";
    });

    for (const auto &position : positions)
        for (int i = 0; i < 3; ++i) {
            mesh.minimum[i] = std::min(mesh.minimum[i], position[i]);
            mesh.maximum[i] = std::max(mesh.maximum[i], position[i]);
        }

    const auto exists = [&](const Corner &corner) {
        return corner[0] < positions.size() && corner[1] < texture_coordinates.size() && corner[2] < normals.size();
    };
    std::map<Corner, std::uint32_t> known;
    for (std::size_t i = 0; i < corners.size(); i += 3) {
        if (!exists(corners[i]) || !exists(corners[i + 1]) || !exists(corners[i + 2])) {
            report("Skipped a triangle with a corner that does not exist");
            continue;
        }
        for (std::size_t j = i; j < i + 3; ++j) {
            const auto [entry, is_new] = known.try_emplace(corners[j], known.size());
            mesh.indices.push_back(entry->second);
            if (!is_new)
                continue;
            const auto &[position, texture_coordinate, normal] = corners[j];
            auto &vertices = mesh.vertices;
            vertices.insert(vertices.end(), positions[position].begin(), positions[position].end());
            vertices.insert(vertices.end(), normals[normal].begin(), normals[normal].end());
            vertices.insert(vertices.end(), texture_coordinates[texture_coordinate].begin(),
                            texture_coordinates[texture_coordinate].end());
        }
    }
    return mesh;
}

void append_axes(Mesh &mesh) {
    const float distance = 0.01f;
    const QVector3D start = mesh.axes_start();
    const QVector3D extent = mesh.maximum - start;
    const float length = std::max({extent.x(), extent.y(), extent.z()}) / 2;
    const std::array<QVector3D, 3> colors{{{1, 0, 0}, {0, 0.5f, 0}, {0, 0, 1}}};

    for (int axis = 0; axis < 3; ++axis) {
        QVector3D direction, offset;
        direction[axis] = 1;
        offset[(axis + 1) % 3] = distance;
        const std::uint32_t first = mesh.vertices.size() / Mesh::STRIDE;
        for (const float angle : {0, 120, 240}) {
            QMatrix4x4 turn;
            turn.rotate(angle, direction);
            const QVector3D edge = start + turn.map(offset), color = colors[axis];
            for (const QVector3D &end : {edge, edge + length * direction})
                mesh.vertices.insert(mesh.vertices.end(),
                                     {end.x(), end.y(), end.z(), color.x(), color.y(), color.z(), 0, 0});
        }
        for (const std::uint32_t vertex : {5, 3, 2, 5, 2, 4, 1, 5, 4, 1, 4, 0, 3, 1, 0, 3, 0, 2, 1, 3, 5, 0, 4, 2})
            mesh.indices.push_back(first + vertex);
    }
}
