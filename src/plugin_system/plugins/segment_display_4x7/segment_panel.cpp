#include "plugin_system/plugins/segment_display_4x7/segment_panel.h"

namespace segment_display {

namespace {

const QVector<QColor> REDS = {{136, 0, 0}, {153, 0, 0}, {170, 0, 0}, {187, 0, 0},
                              {204, 0, 0}, {221, 0, 0}, {238, 0, 0}, {255, 0, 0}};
const QColor UNLIT(160, 160, 164);

// In pixels.
constexpr int WIDTH = 25, LENGTH = 80; // of a segment
constexpr int DIGIT_WIDTH = 2 * WIDTH + LENGTH, DIGIT_HEIGHT = 3 * WIDTH + 2 * LENGTH, GAP = 5;

struct Segment {
    const char *name;
    QRect place;
};

const Segment DIGIT[DIGIT_SEGMENTS] = {
    {"Top", {WIDTH, 0, LENGTH, WIDTH}},
    {"Upper Right", {WIDTH + LENGTH, WIDTH, WIDTH, LENGTH}},
    {"Lower Right", {WIDTH + LENGTH, 2 * WIDTH + LENGTH, WIDTH, LENGTH}},
    {"Bottom", {WIDTH, 2 * (WIDTH + LENGTH), LENGTH, WIDTH}},
    {"Lower Left", {0, 2 * WIDTH + LENGTH, WIDTH, LENGTH}},
    {"Upper Left", {0, WIDTH, WIDTH, LENGTH}},
    {"Middle", {WIDTH, WIDTH + LENGTH, LENGTH, WIDTH}},
    {"Point", {DIGIT_WIDTH + GAP, DIGIT_HEIGHT - WIDTH, WIDTH, WIDTH}},
};
constexpr size_t POINT = 7;

} // namespace

SegmentPanel::SegmentPanel(Dots dots) : dots_(dots), display_(new QWidget) {
    using Style = ColorButton::Style;
    const int distance = DIGIT_WIDTH + 4 * GAP + (dots == Dots::each ? WIDTH : 0);
    const auto digit_x = [=](size_t digit) { return int(digit) * distance + (digit < 2 ? 0 : WIDTH + 4 * GAP); };
    for (size_t segment = 0; segment < COLON; ++segment) {
        const size_t digit = segment / DIGIT_SEGMENTS, part = segment % DIGIT_SEGMENTS;
        if (part == POINT && dots == Dots::colon_as_one)
            continue;
        add_lamp(segment, QString("Digit %1 %2").arg(digit + 1).arg(DIGIT[part].name),
                 DIGIT[part].place.translated(digit_x(digit), 0), part == POINT ? Style::circular : Style::rectangular);
    }
    const QRect dot(2 * distance, WIDTH + (LENGTH - WIDTH) / 2, WIDTH, WIDTH);
    add_lamp(COLON, "Upper Dot", dot, Style::circular);
    add_lamp(COLON + 1, "Lower Dot", dot.translated(0, WIDTH + LENGTH), Style::circular);
    if (dots == Dots::each)
        add_lamp(TICK, "Tick Mark", {digit_x(2) + DIGIT_WIDTH + GAP, 0, WIDTH, WIDTH}, Style::circular);
    display_->setFixedSize(display_->childrenRect().size());

    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    for (const bool on : {true, false}) {
        buttons->addWidget(button(on ? "All Segments On" : "All Segments Off", [this, on] {
            Picture all;
            all.fill(on);
            change_(all);
        }));
    }
    buttons->addStretch();

    auto *rows = new QVBoxLayout(this);
    rows->addWidget(display_, 0, Qt::AlignHCenter);
    rows->addSpacing(10);
    rows->addLayout(buttons);
    setEnabled(false);
    show_brightness(BRIGHTEST);
}

ColorButton *SegmentPanel::add_lamp(size_t segment, const QString &name, const QRect &place, ColorButton::Style style) {
    auto *lamp = named(new ColorButton(display_), name);
    lamp->setAccessibleName(name);
    lamp->initialize(REDS, UNLIT, {}, style);
    lamp->setGeometry(place);
    lamp->setFocusPolicy(Qt::TabFocus); // no focus frame after a click
    connect(lamp, &ColorButton::clicked, this, [this, segment] { switch_segment(segment); });
    return lamps_[segment] = lamp;
}

void SegmentPanel::switch_segment(size_t segment) {
    Picture picture{};
    for (size_t i = 0; i < picture.size(); ++i)
        picture[i] = lamps_[i] && lamps_[i]->on();
    picture[segment] = !picture[segment];
    if (segment >= COLON && dots_ == Dots::colon_as_one)
        picture[COLON] = picture[COLON + 1] = picture[segment];
    change_(picture);
}

void SegmentPanel::show_picture(const Picture &picture) {
    for (size_t i = 0; i < picture.size(); ++i) {
        if (lamps_[i])
            picture[i] ? lamps_[i]->switch_on() : lamps_[i]->switch_off();
    }
    setEnabled(true);
}

void SegmentPanel::show_brightness(int brightness) {
    for (ColorButton *lamp : lamps_) {
        if (lamp) {
            lamp->set_brightness(brightness);
            lamp->update();
        }
    }
}

QComboBox *brightness_choice() {
    QComboBox *brightness = choice({"0 (dark)", "1", "2", "3", "4", "5", "6", "7 (bright)"});
    brightness->setCurrentIndex(BRIGHTEST);
    return brightness;
}

void add_counter(ControlRows &rows, SegmentPanel *panel, const SegmentDisplay &display) {
    PluginBase &tab = rows.tab;
    auto *following = new QTimer(panel);
    following->setInterval(100);
    QObject::connect(following, &QTimer::timeout, display.picture, &SettingsBase::read_regularly);
    QObject::connect(&tab, &PluginBase::stopped, following, &QTimer::stop);
    panel->on_change([=](const Picture &picture) {
        following->stop(); // the change ends the display's counter
        display.set_picture(picture);
    });
    tab.on_callback(display.counter_finished, [=, &tab] {
        following->stop();
        // Waits for pending answers first, which may be older than the counter's last value.
        tab.read_for(panel, [] {}, [picture = display.picture] { picture->read(); });
    });

    rows.next_control_row();
    QSpinBox *from = number(-999, 9999, 0), *to = number(-999, 9999, 0), *increment = number(-999, 9999, 0),
             *length = number(0, 65535, 0);
    rows.add_control({"Counter From:", from});
    rows.add_control({"To:", to});
    rows.add_control({"Increment:", increment});
    rows.add_control({"Length [ms]:", length});
    rows.add_control(button("Start", [=, &tab, start = display.start_counter] {
        following->start();
        const int step = increment->value(), way = to->value() - from->value();
        if (length->value() == 0 || step == 0 || (step > 0 && way < 0) || (step < 0 && way > 0))
            return;
        tab.queue([start, from = from->value(), to = to->value(), step,
                   length = length->value()] { start(from, to, step, length); },
                  Ignore{}, OnFailure::report);
    }));
}

} // namespace segment_display
