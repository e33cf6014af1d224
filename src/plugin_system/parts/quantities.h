#pragma once

#include "plugin_system/parts/measuring_panel.h"

// Quantities that several device kinds report in the same unit.

inline const Quantity TEMPERATURE{"Temperature", "Temperature [°C]", 0.01, 100, plain_text(" °C")};
inline const Quantity RELATIVE_HUMIDITY{"Relative Humidity", "Relative Humidity [%RH]", 0.01, 100, plain_text(" %RH")};
inline const Quantity VOLTAGE{"Voltage", "Voltage [V]", 0.001, 1000, format_voltage};
