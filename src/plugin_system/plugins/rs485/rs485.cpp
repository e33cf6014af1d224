#include "bindings/quorblet_rs485.h"
#include "plugin_system/messages.h"
#include "plugin_system/parts/bus_leds.h"
#include "plugin_system/parts/control_rows.h"
#include "plugin_system/parts/serial_line.h"
#include "plugin_system/plugins/rs485/modbus_master.h"
#include "plugin_system/plugins/rs485/modbus_slave.h"

namespace rs485 {

using Dev = QuorbletRS485;

constexpr int MAX_BYTES = 65535; // per line
constexpr int UNKNOWN_MODE = -1;

// The settings that "Save Configuration" writes.
struct Configuration : Dev::RS485Configuration, Dev::ModbusConfiguration {
    uint8_t mode;
};

// The module's mode, as last read. The selected mode may differ until the configuration is saved. Written in the
// background, by reads and by commands.
using ConfiguredMode = std::shared_ptr<std::atomic<int>>;

static Access<Configuration> configuration_access(PluginBase &tab, const Dev &device, const ConfiguredMode &mode) {
    const auto read_mode = [=] { return uint8_t(*mode = device.get_mode()); };
    const auto tell_failure = [context = QPointer<QObject>(&tab), title = tab.name()] {
        deliver(context, [title] { show_error(title, "Could not set mode."); });
    };
    return {[=]() -> Configuration {
                return {device.get_rs485_configuration(), device.get_modbus_configuration(), read_mode()};
            },
            [=](const Configuration &configuration) {
                try {
                    device.set_rs485_configuration(configuration.baudrate, configuration.parity, configuration.stopbits,
                                                   configuration.wordlength, configuration.duplex);
                    device.set_mode(configuration.mode);
                    if (configuration.mode != Dev::MODE_RS485)
                        device.set_modbus_configuration(configuration.slave_address,
                                                        configuration.master_request_timeout);
                    read_mode(); // fails if the module is silent, unlike the unconfirmed setters
                } catch (const Error &) {
                    tell_failure();
                    throw;
                }
            }};
}

// Each mode has a page: a view of the traffic, and controls below it. The configuration is always visible.
class Panel final : public ControlRows {
public:
    Panel(PluginBase &tab, const Dev &device) : Panel(tab, device, new QVBoxLayout) {}

private:
    Panel(PluginBase &tab, const Dev &device, QVBoxLayout *above);

    void add_page(int mode, QWidget *view, QWidget *controls);
    void add_configuration(const Dev &device);
    QLayout *make_counters(const Dev &device);
    void show_mode(int mode);
    void clear();

    struct Page {
        int mode;
        QWidget *view, *controls;
    };

    const ConfiguredMode configured_mode_ = std::make_shared<std::atomic<int>>(UNKNOWN_MODE);
    ErrorCounter *const stream_errors_ = new ErrorCounter;
    SerialConsole *const console_;
    ModbusMaster *const master_;
    ModbusSlave *const slave_;
    QVBoxLayout *const views_;
    QHBoxLayout *const controls_;
    std::vector<Page> pages_;
    std::vector<QWidget *> modbus_counters_; // including their labels
};

Panel::Panel(PluginBase &tab, const Dev &device, QVBoxLayout *above)
    : ControlRows(tab, above),
      console_(new SerialConsole({.input = 3 * MAX_BYTES, // two digits and a space per byte
                                  .history = 65534,
                                  .takes_bytes = true})),
      master_(new ModbusMaster(tab, device, stream_errors_,
                               [mode = configured_mode_] { return *mode == Dev::MODE_MODBUS_MASTER_RTU; })),
      slave_(new ModbusSlave(tab, device, stream_errors_)),
      views_(new QVBoxLayout),
      controls_(new QHBoxLayout) {
    above->addLayout(views_, 1);
    above->addLayout(controls_);
    add_page(Dev::MODE_RS485, console_, console_->controls());
    add_page(Dev::MODE_MODBUS_MASTER_RTU, master_->log(), master_);
    add_page(Dev::MODE_MODBUS_SLAVE_RTU, slave_->log(), slave_);
    above->addLayout(make_counters(device));
    add_configuration(device);
    show_mode(UNKNOWN_MODE);

    const SerialOutput output{tab.name(), MAX_BYTES, [=](const auto &text) { return device.write(text); }};
    connect(console_, &SerialConsole::entered, &tab, [=, this, &tab](const QString &input, const QByteArray &line) {
        if (*configured_mode_ == Dev::MODE_RS485)
            send_line(tab, console_, output, input, line);
        else
            show_error(tab.name(), "The Quorblet needs to be in RS485 mode to perform this operation");
    });
    show_received(tab, device, console_, stream_errors_);
    enable_while_running(tab, read_callback(device));
}

void Panel::add_page(int mode, QWidget *view, QWidget *controls) {
    pages_.push_back({mode, view, controls});
    views_->addWidget(view, 1);
    controls_->addWidget(controls, 1);
}

void Panel::add_configuration(const Dev &device) {
    QComboBox *mode = choice({"RS485", "Modbus Master RTU", "Modbus Slave RTU"});
    mode->insertItem(0, "Querying...", UNKNOWN_MODE);
    mode->setCurrentIndex(0);
    connect(mode, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [=, this] { show_mode(mode->currentIndex() < 0 ? UNKNOWN_MODE : mode->currentData().toInt()); });

    // Two of the controls already have a place on the page of their mode.
    const auto place_rest = [place = place()](const QString &label, QWidget *control, const QString &unit) {
        if (!control->parentWidget())
            place(label, control, unit);
    };
    auto *configuration =
        new SettingsGroup<Configuration>(tab, configuration_access(tab, device, configured_mode_), place_rest,
                                         {.on_failure = OnFailure::count, .when = WriteWhen::saved});
    configuration->add("Mode:", &Configuration::mode, mode)
        ->add("Baudrate:", &Configuration::baudrate, number(100, 2'997'070, 115'200))
        ->add("Parity:", &Configuration::parity, choice({"None", "Odd", "Even"}))
        ->add("Stop Bits:", &Configuration::stopbits, number(1, 2, 1));
    next_control_row();
    configuration->add("Word Length:", &Configuration::wordlength, number(5, 8, 8))
        ->add("Duplex:", &Configuration::duplex, choice({"Half-Duplex", "Full-Duplex"}))
        ->add({}, &Configuration::slave_address, slave_->address())
        ->add({}, &Configuration::master_request_timeout, master_->request_timeout());
    add_control(configuration->save_button("Save Configuration"));
    configuration->follow([mode](const Configuration &) {
        if (const int querying = mode->findData(UNKNOWN_MODE); querying >= 0)
            mode->removeItem(querying);
    });
    // Shows the values that the module actually uses.
    configuration->on_written([configuration](const Configuration &) { configuration->read(); });
}

QLayout *Panel::make_counters(const Dev &device) {
    constexpr int COLUMNS = 4;
    auto *grid = new QGridLayout;
    const auto add = [grid](QWidget *label, QWidget *widget) {
        const int row = grid->count() / 2 / COLUMNS, column = grid->count() % (2 * COLUMNS);
        grid->addWidget(label, row, column);
        grid->addWidget(widget, row, column + 1);
        grid->setColumnStretch(column + 1, 1);
    };
    const auto add_counter = [=](const QString &text, ErrorCounter *counter) {
        named(counter, text);
        auto *label = new QLabel(text);
        label->setBuddy(counter);
        add(label, counter);
    };
    // The labels are in the order of the getter's counts.
    const auto poll_counts = [&](auto getter, const QStringList &labels) {
        std::vector<ErrorCounter *> shown;
        for (const QString &label : labels)
            add_counter(label, shown.emplace_back(new ErrorCounter));
        const auto show = [shown](const auto &counts) {
            size_t next = 0;
            std::apply([&](auto... count) { (shown[next++]->set_count(count), ...); }, counts.as_tuple());
        };
        tab.poll(getter, show, 250);
    };
    poll_counts([=] { return device.get_error_count(); }, {"Overrun Error Count:", "Parity Error Count:"});
    add_counter("Stream Error Count:", stream_errors_);
    add(new QWidget, button("Clear History", [this] { clear(); }));
    const int always_shown = grid->count();
    poll_counts([=] { return device.get_modbus_common_error_count(); },
                {"Timeouts:", "Checksum Errors:", "Max Frame Size Errors:", "Illegal Function:",
                 "Illegal Data Address:", "Illegal Data Value:", "Slave Device Failure:"});
    for (int i = always_shown; i < grid->count(); ++i)
        modbus_counters_.push_back(grid->itemAt(i)->widget());
    return grid;
}

void Panel::show_mode(int mode) {
    for (const Page &page : pages_) {
        page.view->setVisible(page.mode == mode);
        page.controls->setVisible(page.mode == mode);
    }
    const bool is_modbus = mode == Dev::MODE_MODBUS_MASTER_RTU || mode == Dev::MODE_MODBUS_SLAVE_RTU;
    console_->setHidden(is_modbus); // received text is shown even before the mode is known
    for (QWidget *counter : modbus_counters_)
        counter->setVisible(is_modbus);
}

void Panel::clear() {
    console_->clear();
    master_->log()->clear();
    slave_->log()->clear();
}

class RS485 final : public DeviceTab<Dev> {
public:
    RS485(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info) : DeviceTab(ipcon, std::move(info)) {
        new Panel(*this, device);
        add_bus_leds(*this, device);
    }
};

static const RegisterTab<RS485> registered{"rs485"};

} // namespace rs485
