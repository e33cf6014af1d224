#include "bindings/quorblet_rgb_led_matrix.h"

#include "plugin_system/parts/control_rows.h"
#include "plugin_system/plugins/led_strip/frame_animator.h"
#include "plugin_system/plugins/rgb_led_matrix/color_button.h"
#include "widgets/fixed_size_label.h"
#include "widgets/scribble_widget.h"

namespace rgb_led_matrix {

namespace {

using led_strip::FrameAnimator;
using led_strip::Led;

constexpr int SIZE = 8, NUM_LEDS = SIZE * SIZE;

// One colour channel of all LEDs, row by row.
using Plane = std::vector<int>;
struct Picture {
    Plane r = Plane(NUM_LEDS), g = Plane(NUM_LEDS), b = Plane(NUM_LEDS);

    void set(size_t led, int red, int green, int blue) {
        r[led] = red;
        g[led] = green;
        b[led] = blue;
    }
};

// The dot moves in a zigzag: it turns around at the end of each row.
int get_led_of_dot(int dot) {
    const int row = dot / SIZE, column = dot % SIZE;
    return row * SIZE + (row % 2 == 0 ? column : SIZE - 1 - column);
}

// Returns the matrix's next picture. The canvas shows it, too.
Picture make_picture(FrameAnimator &animator, ScribbleWidget *canvas, int speed) {
    Picture picture;
    if (animator.state() == FrameAnimator::STATE_COLOR_GRADIENT) {
        size_t i = 0;
        for (const Led &led : animator.next_gradient(NUM_LEDS, {NUM_LEDS, NUM_LEDS}, 0.2, speed))
            picture.set(i++, led.r, led.g, led.b);
        canvas->array_draw(picture.r, picture.g, picture.b, 4); // LEDs are brighter than a screen
    } else if (animator.state() == FrameAnimator::STATE_COLOR_DOT) {
        const QColor color = canvas->foreground_color();
        picture.set(size_t(get_led_of_dot(animator.next_dot(NUM_LEDS, speed))), color.red(), color.green(),
                    color.blue());
        canvas->array_draw(picture.r, picture.g, picture.b);
    } else {
        for (int i = 0; i < NUM_LEDS; ++i) {
            const QRgb color = canvas->image().pixel(i % SIZE, i / SIZE);
            picture.set(size_t(i), qRed(color), qGreen(color), qBlue(color));
        }
    }
    return picture;
}

void send_picture(const QuorbletRGBLEDMatrix &device, const Picture &picture) {
    const auto to_bytes = [](const Plane &plane) {
        std::array<uint8_t, NUM_LEDS> bytes;
        std::transform(plane.begin(), plane.end(), bytes.begin(), checked<uint8_t, int>);
        return bytes;
    };
    device.set_red(to_bytes(picture.r));
    device.set_green(to_bytes(picture.g));
    device.set_blue(to_bytes(picture.b));
}

// Frames are shown only while the tab runs: a duration of 0 stops them.
void add_frame_duration(ControlRows &rows, const QuorbletRGBLEDMatrix &device) {
    PluginBase &tab = rows.tab;
    auto *duration = number(10, 32768, 100);
    rows.add_control({"Frame Duration [ms]:", duration});
    rows.center_controls();
    const auto set_duration =
        tab.queued([device](int milliseconds) { device.set_frame_duration(milliseconds); }, OnFailure::count);
    QObject::connect(duration, qOverload<int>(&QSpinBox::valueChanged), &tab, set_duration);
    QObject::connect(&tab, &PluginBase::started, duration, [=] { set_duration(duration->value()); });
    QObject::connect(&tab, &PluginBase::stopped, duration, [=] { set_duration(0); });
}

void build(ControlRows &rows, const QuorbletRGBLEDMatrix &device) {
    PluginBase &tab = rows.tab;
    tab.layout()->setAlignment(&rows, Qt::AlignHCenter);
    add_frame_duration(rows, device);

    auto *color = new QColorButton(Qt::red);
    auto *canvas = new ScribbleWidget(SIZE, SIZE, 35, color->color(), Qt::black);
    auto *speed = number(0, 100, 1);
    QObject::connect(color, &QColorButton::colorChanged, canvas, &ScribbleWidget::set_foreground_color);
    auto *animator = new FrameAnimator(tab, [=](FrameAnimator &animator) {
        return [device, picture = make_picture(animator, canvas, speed->value())] { send_picture(device, picture); };
    });
    tab.on_callback(device.CALLBACK_FRAME_STARTED, [animator](uint32_t) { animator->frame_shown(); });
    QObject::connect(canvas, &ScribbleWidget::scribbling_started, animator,
                     [animator] { animator->set_state(FrameAnimator::STATE_COLOR_SCRIBBLE); });
    const auto play = [animator](FrameAnimator::State state) { return [=] { animator->play(state); }; };

    rows.next_control_row();
    rows.add_control(canvas);
    rows.center_controls();

    rows.next_control_row();
    rows.add_control({"Color:", color});
    rows.add_control(button("Show Color", [=] {
        canvas->fill_image(color->color());
        animator->play(FrameAnimator::STATE_COLOR_SCRIBBLE);
    }));
    rows.add_control(button("Show Drawing", play(FrameAnimator::STATE_COLOR_SCRIBBLE)));
    rows.add_control(button("Clear", [canvas] { canvas->clear_image(); }));

    rows.next_control_row();
    rows.add_control({"Speed", speed});
    rows.add_control(button("Show Moving Color Gradient", play(FrameAnimator::STATE_COLOR_GRADIENT)));
    rows.add_control(button("Show Moving Color Dot", play(FrameAnimator::STATE_COLOR_DOT)));

    rows.next_control_row();
    auto *voltage = new FixedSizeLabel("0");
    rows.add_control({"Supply Voltage:", voltage});
    rows.center_controls();
    tab.poll([device] { return device.get_supply_voltage(); },
             [voltage](int millivolts) { voltage->setText(shortest(millivolts / 1000.0) + "V"); }, 250);
}

const RegisterTab<ControlTab<QuorbletRGBLEDMatrix, build>> registered{"rgb_led_matrix"};

} // namespace

} // namespace rgb_led_matrix
