#pragma once

#include <QColor>

// How a light source of this colour temperature looks: from deep orange (1000 K) over white to light blue (40000 K).
QColor get_color_of_temperature(int kelvin);
