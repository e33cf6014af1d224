#pragma once

#include <array>

#include "plugin_system/parts/control_rows.h"
#include "widgets/color_button.h"

namespace segment_display {

// The lit segments. A digit has eight: clockwise from the top, then the middle one and the decimal point. After the
// four digits come the two dots of the colon and the tick mark.
using Picture = std::array<bool, 35>;
constexpr size_t DIGIT_SEGMENTS = 8, COLON = 32, TICK = 34;

// colon_as_one: no decimal points and no tick mark; both dots of the colon are switched together.
enum class Dots { colon_as_one, each };

// A picture of the display. The user switches a segment by clicking it.
class SegmentPanel : public QWidget {
public:
    using Listener = std::function<void(const Picture &picture)>;

    explicit SegmentPanel(Dots dots);

    void show_picture(const Picture &picture); // enables the panel, too
    void show_brightness(int brightness);
    void on_change(Listener f) { change_ = std::move(f); } // f gets the picture that the user wants

private:
    ColorButton *add_lamp(size_t segment, const QString &name, const QRect &place, ColorButton::Style style);
    void switch_segment(size_t segment);

    const Dots dots_;
    Listener change_;
    QWidget *const display_;
    std::array<ColorButton *, std::tuple_size_v<Picture>> lamps_{}; // null where the display has no segment
};

constexpr uint8_t BRIGHTEST = 7;

QComboBox *brightness_choice();

struct SegmentDisplay {
    std::function<void(const Picture &)> set_picture;
    SettingsBase *picture;
    std::function<void(int from, int to, int increment, int length_ms)> start_counter; // may block
    Callback<> counter_finished;
};

// Adds controls for the display's counter. The panel follows the counter until the user changes the picture, which
// stops it.
void add_counter(ControlRows &rows, SegmentPanel *panel, const SegmentDisplay &display);

} // namespace segment_display
