#pragma once

#include "bindings/generator/description.h"

// Everything that device_class.h tells about the kinds, as constant data.
std::string write_tables(const std::vector<Description> &families, const std::vector<Description> &kinds);
