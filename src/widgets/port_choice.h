#pragma once

#include <vector>

#include "core/serial_ports.h"

class QComboBox;

// Fills a combo box with the ports, with their paths as data, and keeps the selected port if it still exists. If ports
// is empty, the combo box is disabled and shows the text of none.
void offer_ports(QComboBox *selector, const std::vector<SerialPort> &ports, const QString &none);
