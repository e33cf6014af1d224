#include "bindings/quorb_dc.h"
#include "bindings/quorb_hat.h"
#include "bindings/quorb_hat_zero.h"
#include "bindings/quorb_master.h"
#include "bindings/quorb_servo.h"
#include "bindings/quorb_silent_stepper.h"
#include "bindings/quorb_stepper.h"
#include "bindings/quorblet_analog_in.h"
#include "bindings/quorblet_analog_in_v2.h"
#include "bindings/quorblet_analog_in_v3.h"
#include "bindings/quorblet_analog_out_v2.h"
#include "bindings/quorblet_analog_out_v3.h"
#include "bindings/quorblet_current12.h"
#include "bindings/quorblet_current25.h"
#include "bindings/quorblet_dc_v2.h"
#include "bindings/quorblet_energy_monitor.h"
#include "bindings/quorblet_industrial_dual_0_20ma.h"
#include "bindings/quorblet_industrial_dual_0_20ma_v2.h"
#include "bindings/quorblet_industrial_dual_analog_in.h"
#include "bindings/quorblet_industrial_dual_analog_in_v2.h"
#include "bindings/quorblet_performance_dc.h"
#include "bindings/quorblet_servo_v2.h"
#include "bindings/quorblet_silent_stepper_v2.h"
#include "bindings/quorblet_voltage.h"
#include "bindings/quorblet_voltage_current.h"
#include "bindings/quorblet_voltage_current_v2.h"
#include "data_logger/device_rows.h"

static KindSpec analog_in() {
    using D = QuorbletAnalogIn;
    return kind<D>(
        {
            value("Voltage", &D::get_voltage, "mV"),
            value("Analog Value", &D::get_analog_value),
        },
        {
            setting(&D::set_range, &D::get_range,
                    choice("Voltage Range",
                           {{"Automatic", D::RANGE_AUTOMATIC},
                            {"3.30V", D::RANGE_UP_TO_3V},
                            {"6.05V", D::RANGE_UP_TO_6V},
                            {"10.32V", D::RANGE_UP_TO_10V},
                            {"36.30V", D::RANGE_UP_TO_36V},
                            {"45.00V", D::RANGE_UP_TO_45V}},
                           "Automatic")),
            setting(&D::set_averaging, &D::get_averaging, integer("Average Length", 0, 255, 50)),
        });
}

template <class D> static KindSpec analog_out() {
    return kind<D>({value("Input Voltage", &D::get_input_voltage, "mV"), chip_temperature()});
}

template <class D> static KindSpec current() {
    return kind<D>({value("Current", &D::get_current, "mA"), value("Analog Value", &D::get_analog_value)});
}

template <class D> static KindSpec industrial_dual_020ma(const Settings<D> &more = {}) {
    return kind<D>({value_series("Current (Sensor {})", 2, &D::get_current, "nA")},
                   {setting(&D::set_sample_rate, &D::get_sample_rate,
                            choice("Sample Rate",
                                   {{"240 SPS", D::SAMPLE_RATE_240_SPS},
                                    {"60 SPS", D::SAMPLE_RATE_60_SPS},
                                    {"15 SPS", D::SAMPLE_RATE_15_SPS},
                                    {"4 SPS", D::SAMPLE_RATE_4_SPS}},
                                   "4 SPS")),
                    more});
}

static Settings<QuorbletIndustrialDual020mAV2> current_gain() {
    using D = QuorbletIndustrialDual020mAV2;
    return setting(
        &D::set_gain, &D::get_gain,
        choice("Gain", {{"1x", D::GAIN_1X}, {"2x", D::GAIN_2X}, {"4x", D::GAIN_4X}, {"8x", D::GAIN_8X}}, "1x"));
}

template <class D> static KindSpec industrial_dual_analog_in() {
    return kind<D>(
        {
            value_series("Voltage (Channel{})", 2, &D::get_voltage, "mV"),
            value("ADC Values", &D::get_adc_values, {"Channel0", "Channel1"}),
        },
        {setting(&D::set_sample_rate, &D::get_sample_rate,
                 choice("Sample Rate",
                        {{"976 SPS", D::SAMPLE_RATE_976_SPS},
                         {"488 SPS", D::SAMPLE_RATE_488_SPS},
                         {"244 SPS", D::SAMPLE_RATE_244_SPS},
                         {"122 SPS", D::SAMPLE_RATE_122_SPS},
                         {"61 SPS", D::SAMPLE_RATE_61_SPS},
                         {"4 SPS", D::SAMPLE_RATE_4_SPS},
                         {"2 SPS", D::SAMPLE_RATE_2_SPS},
                         {"1 SPS", D::SAMPLE_RATE_1_SPS}},
                        "2 SPS"))});
}

static OptionSpec conversion_time(const char *name) {
    return choice(name,
                  {{"140µs", 0},
                   {"204µs", 1},
                   {"332µs", 2},
                   {"588µs", 3},
                   {"1.1ms", 4},
                   {"2.116ms", 5},
                   {"4.156ms", 6},
                   {"8.244ms", 7}},
                  "1.1ms");
}

template <class D> static KindSpec voltage_current() {
    return kind<D>(
        {
            value("Voltage", &D::get_voltage, "mV"),
            value("Current", &D::get_current, "mA"),
            value("Power", &D::get_power, "mW"),
            chip_temperature(),
        },
        {setting(&D::set_configuration, &D::get_configuration,
                 choice("Average Length",
                        {{"1", D::AVERAGING_1},
                         {"4", D::AVERAGING_4},
                         {"16", D::AVERAGING_16},
                         {"64", D::AVERAGING_64},
                         {"128", D::AVERAGING_128},
                         {"256", D::AVERAGING_256},
                         {"512", D::AVERAGING_512},
                         {"1024", D::AVERAGING_1024}},
                        "64"),
                 conversion_time("Voltage Conversion Time"), conversion_time("Current Conversion Time"))});
}

template <class D> static Values<D> servo_currents(int count) {
    return value_series("Servo Current (Servo {})", count, &D::get_servo_current, "mA") +
           value("Overall Current", &D::get_overall_current, "mA");
}

// Boards for motors are powered by the stack or by their own connector.
template <class D> static Values<D> input_voltages() {
    return value("Stack Input Voltage", &D::get_stack_input_voltage, "mV") +
           value("External Input Voltage", &D::get_external_input_voltage, "mV");
}

template <class D> static Values<D> stepper_movement() {
    return value("Current Velocity", &D::get_current_velocity, "steps/sec") +
           value("Current Position", &D::get_current_position, "steps");
}

template <class D> static Values<D> current_consumption() {
    auto get = [](const D &device) { return device.get_all_data().current_consumption; };
    return value("Current Consumption", get, "mA");
}

// Voltages and currents, power supplies and motors.
std::vector<KindSpec> power_specs() {
    return {
        analog_in(),
        kind<QuorbletAnalogInV2>(
            {
                value("Voltage", &QuorbletAnalogInV2::get_voltage, "mV"),
                value("Analog Value", &QuorbletAnalogInV2::get_analog_value),
            },
            {setting(&QuorbletAnalogInV2::set_moving_average, &QuorbletAnalogInV2::get_moving_average,
                     integer("Moving Average Length", 1, 50, 50))}),
        kind<QuorbletAnalogInV3>({
            value("Voltage", &QuorbletAnalogInV3::get_voltage, "mV"),
            chip_temperature("°C/100"),
        }),
        analog_out<QuorbletAnalogOutV2>(),
        analog_out<QuorbletAnalogOutV3>(),
        current<QuorbletCurrent12>(),
        current<QuorbletCurrent25>(),
        kind<QuorbletEnergyMonitor>({value("Energy Data", &QuorbletEnergyMonitor::get_energy_data,
                                           {{"Voltage", "10mV"},
                                            {"Current", "10mA"},
                                            {"Energy", "10mWh"},
                                            {"Real Power", "10mW"},
                                            {"Apparent Power", "10mVA"},
                                            {"Reactive Power", "10mVAR"},
                                            {"Power Factor", "1/1000"},
                                            {"Frequency", "10mHz"}})}),
        industrial_dual_020ma<QuorbletIndustrialDual020mA>(),
        industrial_dual_020ma<QuorbletIndustrialDual020mAV2>(current_gain()),
        industrial_dual_analog_in<QuorbletIndustrialDualAnalogIn>(),
        industrial_dual_analog_in<QuorbletIndustrialDualAnalogInV2>(),
        kind<QuorbletVoltage>({
            value("Voltage", &QuorbletVoltage::get_voltage, "mV"),
            value("Analog Value", &QuorbletVoltage::get_analog_value),
        }),
        voltage_current<QuorbletVoltageCurrent>(),
        voltage_current<QuorbletVoltageCurrentV2>(),

        kind<QuorbHAT>({value("Voltages", &QuorbHAT::get_voltages, {"USB Voltage", "DC Voltage"}, "mV")}),
        kind<QuorbHATZero>({value("USB Voltage", &QuorbHATZero::get_usb_voltage, "mV")}),
        kind<QuorbMaster>({
            value("Stack Voltage", &QuorbMaster::get_stack_voltage, "mV"),
            value("Stack Current", &QuorbMaster::get_stack_current, "mA"),
            chip_temperature("°C/10"),
        }),

        kind<QuorbDC>({
            input_voltages<QuorbDC>(),
            value("Current Consumption", &QuorbDC::get_current_consumption, "mA"),
            chip_temperature("°C/10"),
        }),
        kind<QuorbletDCV2>({
            value("Power Statistics", &QuorbletDCV2::get_power_statistics, {{"Voltage", "mV"}, {"Current", "mA"}}),
            chip_temperature(),
        }),
        kind<QuorbletPerformanceDC>({
            value("Power Statistics", &QuorbletPerformanceDC::get_power_statistics,
                  {{"Voltage", "mV"}, {"Current", "mA"}, {"Temperature", "°C/10"}}),
            chip_temperature(),
        }),
        kind<QuorbServo>({servo_currents<QuorbServo>(7), input_voltages<QuorbServo>(), chip_temperature("°C/10")}),
        kind<QuorbletServoV2>({
            servo_currents<QuorbletServoV2>(10),
            value("Input Voltage", &QuorbletServoV2::get_input_voltage, "mV"),
            chip_temperature(),
        }),
        kind<QuorbStepper>({
            stepper_movement<QuorbStepper>(),
            input_voltages<QuorbStepper>(),
            value("Current Consumption", &QuorbStepper::get_current_consumption, "mA"),
            chip_temperature("°C/10"),
        }),
        kind<QuorbSilentStepper>({
            stepper_movement<QuorbSilentStepper>(),
            input_voltages<QuorbSilentStepper>(),
            current_consumption<QuorbSilentStepper>(),
            chip_temperature("°C/10"),
        }),
        kind<QuorbletSilentStepperV2>({
            stepper_movement<QuorbletSilentStepperV2>(),
            value("Input Voltage", &QuorbletSilentStepperV2::get_input_voltage, "mV"),
            current_consumption<QuorbletSilentStepperV2>(),
            chip_temperature(),
        }),
    };
}
