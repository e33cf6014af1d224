#pragma once

#include "bindings/generator/description.h"

std::string write_header(const Description &description);
std::string write_source(const Description &description, const std::string &header);
