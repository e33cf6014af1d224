#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "plugin_system/plugin_base.h"

// Reads the picture of a display. It comes in strips, so that what the user does meanwhile waits for one of them, not
// for all. In the end one of the two functions is called.
class PictureReader {
public:
    using Pixels = std::vector<bool>; // row by row
    struct Picture {
        int width, height;
        std::function<Pixels(int first_row, int last_row)> read; // may block
        std::function<void(const Pixels &)> on_read;
        std::function<void()> on_failure;
    };

    explicit PictureReader(PluginBase &tab) : tab_(tab) {}

    void read(const Picture &picture); // what is still being read is out of date, and dropped

private:
    void read_strip(const Picture &picture, int first, const Pixels &above);

    PluginBase &tab_;
    std::unique_ptr<QObject> reading_; // what is being read ends with it
};
