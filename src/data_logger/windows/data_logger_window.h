#pragma once

#include "widgets/tool_window.h"

// The data logger's setup window, as the main window uses it.
class DataLoggerWindow : public ToolWindow {
public:
    using ToolWindow::ToolWindow;

    virtual bool is_logging() const = 0;
    virtual void stop_logging() = 0; // returns when every sample has been written
};
