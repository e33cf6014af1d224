#pragma once

#include <string>
#include <string_view>
#include <vector>

// Puts the arguments in place of {0}, {1} and so on. What looks like a placeholder inside an argument stays.
std::string fill_in(std::string_view pattern, const std::vector<std::string> &arguments);
