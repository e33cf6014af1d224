#include "data_logger/text.h"

std::string fill_in(std::string_view pattern, const std::vector<std::string> &arguments) {
    std::string text;
    for (size_t i = 0; i < pattern.size(); ++i) {
        if (pattern[i] == '{' && i + 2 < pattern.size() && pattern[i + 2] == '}') {
            text += arguments.at(size_t(pattern[i + 1] - '0'));
            i += 2;
        } else {
            text += pattern[i];
        }
    }
    return text;
}
