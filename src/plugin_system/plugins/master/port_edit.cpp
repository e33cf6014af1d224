#include "plugin_system/plugins/master/port_edit.h"

#include <QSignalBlocker>

namespace master {

PortEdit::PortEdit(int port) : last_(port) {
    setRange(1, 65535);
    setValue(port);
    setKeyboardTracking(false); // don't report 80 while 8080 is being typed
}

void PortEdit::keep_apart_from(const PortEdit *other) {
    connect(this, qOverload<int>(&QSpinBox::valueChanged), this, [this, other](int port) {
        if (port == other->value()) {
            const int step = port > last_ ? 1 : -1;
            const bool at_end = port + step < minimum() || port + step > maximum();
            port += at_end ? -step : step;
        }
        set_port(port);
    });
}

void PortEdit::set_port(int port) {
    const QSignalBlocker blocker(this);
    setValue(port);
    last_ = value();
}

// Also takes text that is still being typed: a click on a button doesn't always move the focus and end editing.
std::uint16_t PortEdit::port() {
    interpretText();
    return std::uint16_t(value());
}

} // namespace master
