#pragma once

#include <memory>
#include <stop_token>

#include "core/host_infos.h"
#include "data_logger/windows/settings_page.h"
#include "widgets/tool_window.h"

class DataLogger;
class DeviceDialog;
class EventView;
class LoggedDevices;
class QPushButton;
class QTabWidget;
class SampleTable;

// Window of the data logger. The user chooses devices and values, starts the run, and watches the samples.
class SetupDialog : public ToolWindow {
public:
    SetupDialog(QWidget *parent, const std::vector<HostInfo> &host_infos);
    ~SetupDialog() override; // stops the run

    bool is_logging() const { return data_logger_ || is_changing_; }
    // For the end of the program. Blocks until all samples have been written to their files. Doesn't wait for a start
    // or stop in progress, which wait_for_jobs() does.
    void stop_logging();

    nlohmann::json create_config() const;
    void set_config(const nlohmann::json &config);

    LoggerSettingsPage::Host host() const { return settings_->host(); }
    LoggedDevices *devices() const { return devices_; }

private:
    QWidget *make_devices_tab();
    QWidget *make_data_tab();
    void start_or_stop();
    void start_logging();
    void set_logger(std::shared_ptr<DataLogger> logger);
    void show_running(bool running);
    void show_device_dialog();
    void load_config();
    void save_config();
    void highlight_events(bool highlight);

    LoggerSettingsPage *settings_;
    LoggedDevices *devices_;
    SampleTable *samples_;
    EventView *events_;
    QTabWidget *tab_widget_;
    QPushButton *button_start_;
    DeviceDialog *device_dialog_ = nullptr; // created on first use
    std::shared_ptr<DataLogger> data_logger_;
    bool is_changing_ = false; // a job is starting or stopping the run
    std::stop_source job_;
};
