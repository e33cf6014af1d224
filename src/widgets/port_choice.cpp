#include "widgets/port_choice.h"

#include <algorithm>

#include <QComboBox>
#include <QSignalBlocker>

void offer_ports(QComboBox *selector, const std::vector<SerialPort> &ports, const QString &none) {
    const QString chosen = selector->currentText();
    const QSignalBlocker silent(selector);
    selector->clear();
    selector->setEnabled(!ports.empty());
    if (ports.empty()) {
        selector->addItem(none);
        return;
    }
    selector->addItem("Select...");
    selector->insertSeparator(1);
    for (const SerialPort &port : ports)
        selector->addItem(port.description, port.path);
    // An empty text would match the separator below "Select...".
    selector->setCurrentIndex(chosen.isEmpty() ? 0 : std::max(0, selector->findText(chosen)));
}
