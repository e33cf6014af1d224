#pragma once

#include <optional>
#include <utility>

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>

namespace gps {

struct Coordinate {
    uint32_t angle; // in millionths of a degree
    char direction; // N or S, E or W; any other letter means that the coordinate is unknown
};

struct Position {
    Coordinate latitude, longitude;
};

using LabelPair = std::pair<QLabel *, QLabel *>;

// Shows a position in the selected notation. A button opens it on a map.
class PositionForm : public QWidget {
public:
    explicit PositionForm(const QString &map_text);

    QFormLayout *values() const { return values_; } // for further values
    bool has_position() const { return position_.has_value(); }
    void show_position(const std::optional<Position> &position);

private:
    void show_coordinate(const LabelPair &labels, const Coordinate &coordinate, const QString &directions);
    void open_map() const;

    std::optional<Position> position_;
    QFormLayout *values_;
    QComboBox *notation_;
    LabelPair latitude_, longitude_; // angle and direction
};

// Adds a row with two values that share a label.
LabelPair add_pair_row(QFormLayout *form, const QString &label, const QString &initial, const QString &second_name,
                       const QString &second_initial);

} // namespace gps
