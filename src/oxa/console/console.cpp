#include "oxa/console/console.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QVBoxLayout>

#include "core/open_serial_port.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/port_choice.h"

namespace oxa {

namespace {

template <class W> W *without_focus(W *widget, const char *name) {
    widget->setObjectName(name);
    widget->setFocusPolicy(Qt::NoFocus); // so that the keys still go to the terminal
    return widget;
}

bool is_busy(const Failure &failure) {
    const auto error = failure_as<SerialPortError>(failure);
    return error && error->reason == SerialPortError::BUSY;
}

} // namespace

OXATabConsole::OXATabConsole(const BoardContext &board)
    : OXATab(board),
      combo_serial_port_(without_focus(new QComboBox, "combo_serial_port")),
      refresh_button_(without_focus(new QPushButton("Refresh Ports"), "refresh_button")),
      connect_button_(without_focus(new QPushButton("Connect"), "connect_button")),
      console_(new TerminalWidget) {
    console_->setAccessibleName("Serial Console");
    ignore_double_clicks(connect_button_);
    auto *label = without_focus(new QLabel("Serial Port:"), "label");
    label->setBuddy(combo_serial_port_);
    auto *copy_button = without_focus(new QPushButton("Copy Selection To Clipboard"), "copy_button");
    auto *controls = new QHBoxLayout;
    controls->addWidget(label);
    controls->addWidget(combo_serial_port_, 1);
    controls->addWidget(refresh_button_);
    controls->addWidget(connect_button_);
    controls->addWidget(copy_button);
    auto *layout = new QVBoxLayout(this);
    layout->setObjectName("console_layout");
    layout->addLayout(controls);
    layout->addWidget(console_);
    layout->addStretch();

    connect(combo_serial_port_, qOverload<int>(&QComboBox::currentIndexChanged), connect_button_,
            [this](int index) { connect_button_->setEnabled(index > 0); });
    connect(refresh_button_, &QPushButton::clicked, this, &OXATabConsole::refresh_ports);
    connect(connect_button_, &QPushButton::clicked, this, &OXATabConsole::connect_or_disconnect);
    connect(copy_button, &QPushButton::clicked, console_, &TerminalWidget::copy_selection_to_clipboard);
    connect(console_, &TerminalWidget::failed, this, &OXATabConsole::show_connect_error);
    refresh_ports();
}

void OXATabConsole::tab_on_focus() {
    console_->reset();
}

void OXATabConsole::refresh_ports() {
    offer_ports(combo_serial_port_, get_serial_ports(0x16D0, 0x09E5), "No serial port found");
    connect_button_->setEnabled(combo_serial_port_->currentIndex() > 0);
}

void OXATabConsole::connect_or_disconnect() {
    const bool connected = !console_->is_connected();
    if (connected)
        console_->execute(combo_serial_port_->currentData().toString());
    else
        console_->stop();
    set_connected(connected);
}

void OXATabConsole::set_connected(bool connected) {
    combo_serial_port_->setDisabled(connected);
    refresh_button_->setDisabled(connected);
    connect_button_->setText(connected ? "Disconnect" : "Connect");
    if (connected)
        console_->setFocus();
}

void OXATabConsole::show_connect_error(const Failure &failure) {
    console_->stop();
    set_connected(false);
    QString text = "Could not connect to serial console:\n\n" + failure.text();
    if (is_busy(failure))
        text += "\n\nMaybe some other process is currently probing the serial port. Please try again later.";
    show_error("Serial Connect Error", text);
}

} // namespace oxa
