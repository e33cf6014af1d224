#pragma once

#include <optional>
#include <utility>

#include <QComboBox>
#include <QFormLayout>
#include <QLabel>

namespace gps {

struct Coordinate {
    uint32_t angle; // in millionths of a degree
    char direction; // any other letter than the two that it may have stands for an unknown coordinate
};

struct Position {
    Coordinate latitude, longitude;
};

using LabelPair = std::pair<QLabel *, QLabel *>;

// Shows a position in the user's notation, and on a map.
class PositionForm : public QWidget {
public:
    explicit PositionForm(const QString &map_text);

    QFormLayout *values() const { return values_; } // what else belongs to the position
    bool has_position() const { return position_.has_value(); }
    void show_position(const std::optional<Position> &position);

private:
    void show_coordinate(const LabelPair &labels, const Coordinate &coordinate, const QString &directions);
    void open_map() const;

    std::optional<Position> position_;
    QFormLayout *values_;
    QComboBox *notation_;
    LabelPair latitude_, longitude_; // with their directions
};

// Two values side by side that share a label.
LabelPair add_pair_row(QFormLayout *form, const QString &label, const QString &initial, const QString &second_name,
                       const QString &second_initial);

} // namespace gps
