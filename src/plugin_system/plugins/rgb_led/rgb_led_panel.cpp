#include "plugin_system/plugins/rgb_led/rgb_led_panel.h"

#include "widgets/color_icon.h"
#include "widgets/utilities.h"

namespace rgb_led {

RGBLEDPanel::RGBLEDPanel(PluginBase &tab) : tab(tab), above_pickers(new QFormLayout), swatch_(new QLabel) {
    (new QVBoxLayout(&tab))->addWidget(this);

    auto *pickers = new QHBoxLayout;
    const auto add_picker = [pickers] {
        auto *form = new QFormLayout;
        pickers->addLayout(form);
        return [form](const QString &label, int maximum) {
            return add_row(form, label,
                           new SliderSpinRow({.maximum = maximum, .follow = SliderSpinSyncer::Follow::value_changed}));
        };
    };
    const auto add_channel = add_picker();
    red_ = add_channel("R:", 255);
    green_ = add_channel("G:", 255);
    blue_ = add_channel("B:", 255);
    pickers->addSpacing(15);
    const auto add_quality = add_picker();
    hue_ = add_quality("H:", 359);
    hue_->spin()->setMinimum(-1); // for greys, which have no hue
    saturation_ = add_quality("S:", 255);
    lightness_ = add_quality("L:", 255);
    for (const SliderSpin *control : {hue_, saturation_, lightness_})
        connect(control, &SliderSpin::value_changed, this, [this] { set_color(get_hsl()); });

    swatch_->setObjectName("label_color");
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addLayout(above_pickers);
    layout->addLayout(pickers);
    layout->addWidget(make_presets());
    layout->addWidget(swatch_, 1);
    show({});
}

QWidget *RGBLEDPanel::make_presets() {
    auto *presets = new QWidget;
    auto *row = new QHBoxLayout(presets);
    row->setContentsMargins(0, 0, 0, 0);
    const std::pair<QString, QColor> colors[] = {
        {"Black", Qt::black}, {"White", Qt::white}, {"Red", Qt::red},   {"Yellow", Qt::yellow},
        {"Green", Qt::green}, {"Cyan", Qt::cyan},   {"Blue", Qt::blue}, {"Magenta", Qt::magenta},
    };
    for (const auto &[name, color] : colors) {
        auto *preset = named(new QToolButton, name);
        preset->setIcon(color_icon(color));
        preset->setText(name);
        preset->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        preset->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
        connect(preset, &QToolButton::clicked, this, [this, color = color] { set_color(color); });
        row->addWidget(preset);
    }
    return presets;
}

void RGBLEDPanel::connect_led(const Access<Color> &color, int setter_id, OnFailure on_failure) {
    confirm_while_running(tab, setter_id);
    color_ = new SettingsGroup<Color>(tab, color, {}, {.write_back = WriteBack::always, .on_failure = on_failure});
    color_->add({}, &Color::r, red_)->add({}, &Color::g, green_)->add({}, &Color::b, blue_);
    forbid(this, this, true); // until the colour is known
    color_->follow([this](const Color &color) {
        forbid(this, this, false);
        show(color);
    });
}

void RGBLEDPanel::set_color(const QColor &color) {
    color_->edit([&](Color &led) {
        led = {checked<uint8_t>(color.red()), checked<uint8_t>(color.green()), checked<uint8_t>(color.blue())};
    });
}

QColor RGBLEDPanel::get_hsl() const {
    return QColor::fromHsl(hue_->value(), saturation_->value(), lightness_->value()).toRgb();
}

void RGBLEDPanel::show(const Color &led) {
    const QColor color(led.r, led.g, led.b);
    set_style(swatch_, QString("background-color: %1").arg(color.name()));
    if (color.rgb() == get_hsl().rgb())
        return; // keeps the user's values: other ones may give the same colour
    if (color.hslHue() >= 0)
        fill(hue_, color.hslHue());
    fill(saturation_, color.hslSaturation());
    fill(lightness_, color.lightness());
}

} // namespace rgb_led
