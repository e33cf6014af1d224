#pragma once

#include <memory>

class DeviceInfo;
class LongTabWidget;
class TabWindow;

// Puts a device's tab into its window, below a bar with what is known of the device and what every tab offers there.
TabWindow *create_tab_window(LongTabWidget *tab_widget, const std::shared_ptr<DeviceInfo> &info);
