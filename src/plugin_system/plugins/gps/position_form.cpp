#include "plugin_system/plugins/gps/position_form.h"

#include <QDesktopServices>
#include <QPushButton>
#include <QUrl>

#include "core/resources.h"
#include "plugin_system/messages.h"
#include "plugin_system/plugins/gps/texts.h"
#include "widgets/controls.h"
#include "widgets/fixed_size_label.h"
#include "widgets/value_control.h"

namespace gps {

static const QString NORTH_SOUTH = "NS", EAST_WEST = "EW";

static bool is_known(const Coordinate &coordinate, const QString &directions) {
    return directions.contains(QLatin1Char(coordinate.direction));
}

PositionForm::PositionForm(const QString &map_text) : values_(new QFormLayout) {
    notation_ = add_row(values_, "Format:", choice({"DD° MM’ SS.sss’’", "DD.dddddd°", "DD° MM.mmmmm’"}));
    latitude_ = add_pair_row(values_, "Latitude:", "Unknown", "NS", "U");
    longitude_ = add_pair_row(values_, "Longitude:", "Unknown", "EW", "U");
    connect(notation_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { show_position(position_); });

    auto *map = named(new QPushButton(map_text));
    connect(map, &QPushButton::clicked, this, &PositionForm::open_map);
    auto *rows = new QVBoxLayout(this);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->addLayout(values_);
    rows->addWidget(map);
}

void PositionForm::show_position(const std::optional<Position> &position) {
    position_ = position;
    const Position shown = position.value_or(Position{});
    show_coordinate(latitude_, shown.latitude, NORTH_SOUTH);
    show_coordinate(longitude_, shown.longitude, EAST_WEST);
}

void PositionForm::show_coordinate(const LabelPair &labels, const Coordinate &coordinate, const QString &directions) {
    const bool known = is_known(coordinate, directions);
    labels.first->setText(known ? angle_text(coordinate.angle, notation_->currentIndex()) : "Unknown");
    labels.second->setText(known ? QString(QLatin1Char(coordinate.direction)) : "U");
}

void PositionForm::open_map() const {
    QString address = get_address("MapWithoutPosition") + "/moon/";
    if (position_ && is_known(position_->latitude, NORTH_SOUTH) && is_known(position_->longitude, EAST_WEST)) {
        const auto query = [](const Coordinate &coordinate) {
            return QLatin1Char(coordinate.direction) + angle_text(coordinate.angle, DEGREES).chopped(1);
        };
        address = get_address("Map") + "/maps?q=" + query(position_->latitude) + "+" + query(position_->longitude);
    }
    if (!QDesktopServices::openUrl(QUrl(address)))
        show_error("Show Position", "Could not open " + address);
}

LabelPair add_pair_row(QFormLayout *form, const QString &label, const QString &initial, const QString &second_name,
                       const QString &second_initial) {
    auto *first = named(new FixedSizeLabel(initial), label);
    auto *second = named(new FixedSizeLabel(second_initial), second_name);
    auto *row = new QHBoxLayout;
    row->addWidget(first);
    row->addWidget(second);
    row->addStretch();
    form->addRow(label, row);
    return {first, second};
}

} // namespace gps
