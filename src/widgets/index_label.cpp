#include "widgets/index_label.h"

#include <limits>

#include "core/numbers.h"
#include "widgets/utilities.h"

namespace {

struct Band {
    double end;
    const char *background;
    const char *text;
};

constexpr Band BANDS[] = {
    {2.5, "green", "white"},
    {5.5, "yellow", "black"},
    {7.5, "orange", "black"},
    {10.5, "red", "white"},
    {std::numeric_limits<double>::infinity(), "magenta", "white"},
};

} // namespace

IndexLabel::IndexLabel(const QString &name, QWidget *parent) : FixedSizeLabel(parent), name_(name) {
    setText(" " + name + ": ? ");
}

void IndexLabel::set_index(double index) {
    const QString shown = fixed(index, 1);
    setText(" " + name_ + ": " + shown + " ");

    const Band *band = BANDS;
    while (shown.toDouble() >= band->end)
        ++band;
    set_style(this, QString("QLabel { background : %1; color : %2 }").arg(band->background, band->text));
}
