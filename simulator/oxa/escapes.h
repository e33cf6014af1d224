#pragma once

#include <string>

namespace simulated_oxa {

// Texts as they stand in a program's configuration file: on one line, and in plain ASCII.
std::string escape(const std::string &text);
std::string unescape(const std::string &text);

} // namespace simulated_oxa
