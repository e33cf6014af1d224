#pragma once

#include <memory>

class DeviceInfo;
class LongTabWidget;
class TabWindow;

// Puts the tab of a device into its window, below a bar with the properties, settings and actions of the device.
TabWindow *create_tab_window(LongTabWidget *tab_widget, const std::shared_ptr<DeviceInfo> &info);
