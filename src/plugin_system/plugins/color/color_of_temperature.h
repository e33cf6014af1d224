#pragma once

#include <QColor>

// Returns the colour of light with this temperature, from deep orange (1000 K) over white to light blue (40000 K).
QColor get_color_of_temperature(int kelvin);
