#include "plugin_system/plugins/master/port_edit.h"

#include <QSignalBlocker>

namespace master {

PortEdit::PortEdit(int port) : last_(port) {
    setRange(1, 65535);
    setValue(port);
    setKeyboardTracking(false); // 8080 is not 80 on the way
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

// A click on a button needn't take the focus from here, and so end the typing.
std::uint16_t PortEdit::port() {
    interpretText();
    return std::uint16_t(value());
}

} // namespace master
