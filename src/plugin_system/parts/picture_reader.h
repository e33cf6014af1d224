#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "plugin_system/plugin_base.h"

// Reads a display's picture in strips, so that commands to the display wait for one strip only. Calls on_read at the
// end, or on_failure if three attempts to read the same strip have failed.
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

    void read(const Picture &picture); // drops a read that is still running

private:
    void read_strip(const Picture &picture, const Pixels &above, int attempts = 3);

    PluginBase &tab_;
    std::unique_ptr<QObject> reading_; // context of the running read
};
