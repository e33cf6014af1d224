#include "bindings/quorb_hat.h"

#include <QHBoxLayout>

#include "core/numbers.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/parts/form_place.h"
#include "plugin_system/plugins/hat/port_buttons.h"
#include "widgets/controls.h"

namespace hat {

class HAT final : public DeviceTab<QuorbHAT> {
public:
    HAT(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

private:
    QGroupBox *make_sleep_group();
    QGroupBox *make_voltage_group();
    QGroupBox *make_clock_group();
};

HAT::HAT(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
    auto *left = new QVBoxLayout;
    for (QGroupBox *group : {make_sleep_group(), make_voltage_group(), make_clock_group()})
        left->addWidget(group);
    left->addStretch();
    auto *right = new QVBoxLayout;
    right->addWidget(new PortButtons(*this));
    right->addStretch();
    auto *layout = new QHBoxLayout(this);
    layout->addLayout(left, 1);
    layout->addLayout(right, 1);
}

QGroupBox *HAT::make_sleep_group() {
    auto *group = new QGroupBox("Sleep");
    auto *delay = add_row(group, "Sleep Delay:", number(1, 1'000'000, 10, " seconds"));
    auto *duration = add_row(group, "Sleep Duration:", number(1, 100'000, 100, " seconds"));
    const auto add_flag = [group](const QString &text) {
        QCheckBox *check = add_row(group, {}, flag(text));
        check->setChecked(true);
        return check;
    };
    auto *quorblets_off = add_flag("Disable Quorblet Power During Sleep");
    auto *raspberry_pi_off = add_flag("Disable Raspberry Pi Power During Sleep");
    auto *indicator = add_flag("Use Sleep Indicator");
    auto *sleep = add_row(group, {}, new QPushButton("Sleep Now"));
    connect(sleep, &QPushButton::clicked, this, [=, this] {
        queue(
            [device = device, delay = delay->value(), duration = duration->value(),
             raspberry_pi_off = raspberry_pi_off->isChecked(), quorblets_off = quorblets_off->isChecked(),
             indicator = indicator->isChecked()] {
                device.set_sleep_mode(delay, duration, raspberry_pi_off, quorblets_off, indicator);
            },
            Ignore{}, OnFailure::report);
    });
    return group;
}

QGroupBox *HAT::make_voltage_group() {
    auto *group = new QGroupBox("Voltages");
    auto *power = flag("Enable Quorblet Power");
    power->setChecked(true);
    (new SettingsGroup(*this, access(device, &QuorbHAT::get_quorblet_power, &QuorbHAT::set_quorblet_power),
                       place_in(group), {.write_back = WriteBack::changed}))
        ->add({}, power);

    auto *usb = add_row(group, "USB Voltage:", new QLabel("TBD"));
    auto *dc = add_row(group, "DC Voltage:", new QLabel("TBD"));
    poll([device = device] { return device.get_voltages(); },
         [=](const auto &voltages) {
             usb->setText(fixed(voltages.voltage_usb / 1000.0, 2) + 'V');
             dc->setText(fixed(voltages.voltage_dc / 1000.0, 2) + 'V');
         },
         250);
    return group;
}

QGroupBox *HAT::make_clock_group() {
    auto *group = new QGroupBox("RTC");
    QComboBox *driver = choice({"PCF8523", "DS1338"});
    if (firmware_version() >= Version{2, 0, 3}) {
        (new SettingsGroup(*this, access(device, &QuorbHAT::get_rtc_driver, &QuorbHAT::set_rtc_driver),
                           place_in(group)))
            ->add("Driver:", driver);
    } else {
        add_row(group, "Driver:", driver)->setEnabled(false);
    }
    return group;
}

static const RegisterTab<HAT> registered{"hat"};

} // namespace hat
