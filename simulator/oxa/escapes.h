#pragma once

#include <string>

namespace simulated_oxa {

// Convert texts to and from the format in a program's configuration file: a single line of plain ASCII.
std::string escape(const std::string &text);
std::string unescape(const std::string &text);

} // namespace simulated_oxa
