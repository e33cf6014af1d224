#include "bindings/quorblet_motion_detector_v2.h"
#include "plugin_system/plugins/motion_detector/motion_label.h"
#include "widgets/color_frame.h"
#include "widgets/utilities.h"

namespace motion_detector_v2 {

using Dev = QuorbletMotionDetectorV2;
using Indicator = Dev::Indicator;

// Controls the brightness of the three blue LEDs: a slider for each, one for all, and buttons for common settings.
static void add_indicator(ControlRows &panel, QFormLayout *form, SettingsGroup<Indicator> *indicator) {
    constexpr int MAX = 255;
    const auto add_slider = [form](const QString &label) {
        return add_row(form, label,
                       new SliderSpinRow({.maximum = MAX, .follow = SliderSpinSyncer::Follow::value_changed}));
    };
    auto *top_left = add_slider("LED Top Left:");
    auto *top_right = add_slider("LED Top Right:");
    auto *bottom = add_slider("LED Bottom:");
    indicator->add({}, &Indicator::top_left, top_left)
        ->add({}, &Indicator::top_right, top_right)
        ->add({}, &Indicator::bottom, bottom);
    // Changes all LEDs in one edit, or "All LEDs" would show mixtures of old and new values while the user moves it.
    const auto set_leds = [indicator](const Indicator &leds) {
        indicator->edit([&leds](Indicator &present) { present = leds; });
    };

    form->addRow(make_line());
    auto *all = add_slider("All LEDs:");
    QObject::connect(all, &SliderSpin::value_changed, indicator, [set_leds](int value) {
        const auto brightness = uint8_t(value);
        set_leds({brightness, brightness, brightness});
    });
    std::vector<QWidget *> shortcuts = {all};
    panel.next_control_row();
    const std::pair<QString, Indicator> presets[] = {{"All Off", {0, 0, 0}},
                                                     {"All On", {MAX, MAX, MAX}},
                                                     {"Top Left", {MAX, 0, 0}},
                                                     {"Top Right", {0, MAX, 0}},
                                                     {"Bottom", {0, 0, MAX}}};
    for (const auto &[text, leds] : presets) {
        auto *control = button(text, [set_leds, leds = leds] { set_leds(leds); });
        panel.add_control(control);
        shortcuts.push_back(control);
    }

    std::array<ColorFrame *, 3> swatches;
    panel.next_control_row();
    for (ColorFrame *&swatch : swatches) {
        swatch = new ColorFrame(60, 25, Qt::black);
        panel.add_control(swatch);
    }
    panel.center_controls();

    for (QWidget *shortcut : shortcuts)
        forbid(shortcut, indicator, true);
    indicator->follow([=](const Indicator &leds) {
        for (QWidget *shortcut : shortcuts)
            forbid(shortcut, indicator, false);
        fill(all, (leds.top_left + leds.top_right + leds.bottom) / 3);
        swatches[0]->set_color(QColor(0, 0, leds.top_left));
        swatches[1]->set_color(QColor(0, 0, leds.top_right));
        swatches[2]->set_color(QColor(0, 0, leds.bottom));
    });
}

static void build(ControlRows &panel, const Dev &device) {
    // The settings are read in the order in which they are created.
    auto *indicator = new SettingsGroup<Indicator>(panel.tab, access(device, &Dev::get_indicator, &Dev::set_indicator),
                                                   {}, {.write_back = WriteBack::always, .when = WriteWhen::gathered});
    add_motion_label(panel, device);
    auto *sensitivity =
        new SettingsGroup<uint8_t>(panel.tab, access(device, &Dev::get_sensitivity, &Dev::set_sensitivity), {},
                                   {.write_back = WriteBack::changed, .when = WriteWhen::gathered});

    panel.add_row(make_line());
    auto *sliders = new QWidget;
    panel.add_row(sliders);
    QFormLayout *form = form_layout(sliders);
    form->setContentsMargins({});
    sensitivity->add({},
                     add_row(form, "Sensitivity:",
                             new SliderSpinRow({.initial = 50, .follow = SliderSpinSyncer::Follow::value_changed})));
    form->addRow(make_line());
    add_indicator(panel, form, indicator);
}

static const RegisterTab<ControlTab<Dev, build>> registered{"motion_detector_v2"};

} // namespace motion_detector_v2
