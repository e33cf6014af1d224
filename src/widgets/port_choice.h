#pragma once

#include <vector>

#include "core/serial_ports.h"

class QComboBox;

// Offers these ports in a selector, with their paths as its data, or tells that there is none. A port that was chosen
// before stays so.
void offer_ports(QComboBox *selector, const std::vector<SerialPort> &ports, const QString &none);
