#include "plugin_system/plugins/led_strip/strip_panel.h"

#include "plugin_system/parts/centered_row.h"

namespace led_strip {

static QSlider *make_slider(int maximum, int initial) {
    auto *slider = new QSlider(Qt::Horizontal);
    slider->setRange(0, maximum);
    slider->setValue(initial);
    slider->setFixedWidth(120);
    return slider;
}

StripPanel::StripPanel(ControlRows &rows, const StripKind &kind)
    : QObject(&rows),
      animator(new FrameAnimator(rows.tab, [this](FrameAnimator &) { return render(); })),
      clock_frequency(number(10'000, 2'000'000, 1'666'666)),
      tab_(rows.tab),
      kind_(kind),
      chips_(new ChipSettings(rows.tab, kind.chips)),
      leds_(number(1, 1, 1)),
      frame_duration_(number(10, 32768, 100)),
      red_(number(0, 255, 255)),
      green_(number(0, 255, 0)),
      blue_(number(0, 255, 0)),
      white_(number(0, 255, 0)),
      brightness_(make_slider(31, 31)),
      intensity_(make_slider(100, 10)),
      speed_(number(0, 100, 1)),
      supply_voltage_(new FixedSizeLabel("-")) {
    auto *settings = new QWidget;
    rows.add_row(settings);
    add_row(settings, kind.chip_type_label, chips_->chip_type);
    add_row(settings, "Number of LEDs:", leds_);
    add_row(settings, "Frame Duration [ms]:", frame_duration_);
    add_row(settings, "Clock Frequency [Hz]:", clock_frequency);
    add_row(settings, kind.channel_mapping_label, chips_->channel_mapping);
    add_row(settings, "Supply Voltage:", supply_voltage_);
    clock_frequency->setSingleStep(100'000);
    forbid(clock_frequency, this, true);

    add_pictures(rows);

    connect(leds_, qOverload<int>(&QSpinBox::valueChanged), this, &StripPanel::allow_gradient);
    chips_->on_chip_changed = [this] { show_chip(); };
    show_chip();
    allow_gradient();
}

void StripPanel::add_pictures(ControlRows &rows) {
    const auto add = [](CenteredRow *row, const QString &label, QWidget *control) {
        row->add(label, named(control, label));
    };
    const auto add_button = [this](CenteredRow *row, const QString &text, FrameAnimator::State state) {
        auto *widget = new QPushButton(text);
        row->add(named(widget, text));
        connect(widget, &QPushButton::clicked, animator, [this, state] { animator->play(state); });
        return widget;
    };

    auto *color = new CenteredRow(rows);
    add(color, "Color R:", red_);
    add(color, "G:", green_);
    add(color, "B:", blue_);
    add(color, "W:", white_);
    add(color, "Brightness b:", brightness_);
    add_button(color, "Show Color", FrameAnimator::STATE_COLOR_SINGLE);
    add_button(color, "Clear Color", FrameAnimator::STATE_COLOR_BLACK);

    auto *motion = new CenteredRow(rows);
    add(motion, "Speed:", speed_);
    add_button(motion, "Show Moving Color Dot", FrameAnimator::STATE_COLOR_DOT);
    gradient_ = add_button(motion, "Show Moving Color Gradient", FrameAnimator::STATE_COLOR_GRADIENT);
    add(motion, "Intensity:", intensity_);
    auto *percent = new FixedSizeLabel("10%");
    percent->reserve({"100%"});
    motion->add(percent);
    connect(intensity_, &QSlider::valueChanged, percent,
            [percent](int intensity) { percent->setText(QString("%1%").arg(intensity)); });
}

void StripPanel::show_chip() {
    const Chip &chip = chips_->chip();
    show_row(clock_frequency, chip.has_clock);
    show_row(white_, chip.channels == 4 && !chip.has_brightness);
    show_row(brightness_, chip.has_brightness);
    leds_->setMaximum(kind_.maximum_leds(chip.channels));
}

void StripPanel::allow_gradient() {
    const bool possible = kind_.gradient_cycle(leds_->value(), chips_->chip().channels).hues > 0;
    gradient_->setEnabled(possible);
    if (!possible && animator->state() == FrameAnimator::STATE_COLOR_GRADIENT)
        animator->set_state(FrameAnimator::STATE_IDLE);
}

std::function<void()> StripPanel::render() {
    const Chip &chip = chips_->chip();
    const int leds = leds_->value(), white = chip.has_brightness ? brightness_->value() * 8 : white_->value();
    const Led color{uint8_t(red_->value()), uint8_t(green_->value()), uint8_t(blue_->value()), uint8_t(white)};

    const FrameAnimator::State state = animator->state();
    Frame frame;
    frame.resize(size_t(leds)); // all black
    if (state == FrameAnimator::STATE_COLOR_SINGLE) {
        frame.assign(frame.size(), color);
    } else if (state == FrameAnimator::STATE_COLOR_DOT) {
        frame[size_t(animator->next_dot(leds, speed_->value()))] = color;
    } else if (state == FrameAnimator::STATE_COLOR_GRADIENT) {
        frame = animator->next_gradient(leds, kind_.gradient_cycle(leds, chip.channels), intensity_->value() / 100.0,
                                        speed_->value());
        for (Led &led : frame)
            led.w = chip.has_brightness ? color.w : 0;
    }
    return [send = kind_.send, frame = std::move(frame), channels = chip.channels] { send(frame, channels); };
}

} // namespace led_strip
