#pragma once

#include "bindings/generator/description.h"

// Returns the source code of device_classes() and the constant tables behind it.
std::string write_tables(const std::vector<Description> &families, const std::vector<Description> &kinds);
