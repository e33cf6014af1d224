#pragma once

#include <string>
#include <string_view>
#include <vector>

// Replaces {0}, {1} and so on with the arguments. Placeholders inside an argument are not replaced.
std::string fill_in(std::string_view pattern, const std::vector<std::string> &arguments);
