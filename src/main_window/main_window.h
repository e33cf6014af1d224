#pragma once

#include <functional>
#include <future>
#include <memory>
#include <vector>

#include <QDeadlineTimer>
#include <QMainWindow>
#include <QTimer>

#include "flashing/windows/updates_window.h"
#include "main_window/connection.h"
#include "main_window/device_tabs.h"
#include "plugin_system/main_window_services.h"

class SetupPage;

template <class Window> using ToolFactory = std::function<Window *(QWidget *parent)>;

// Makes the object that looks for updates on the manufacturer's server. Tests pass their own.
struct ServerAccess {
    std::function<std::unique_ptr<UpdateSearch>(std::function<void(const UpdateSearch::Result &)>)> make_update_search =
        [](auto fetched) { return std::make_unique<LatestFWVersionFetcher>(std::move(fetched)); };
};

class MainWindow final : public QMainWindow, public MainWindowServices {
    Q_OBJECT

public:
    explicit MainWindow(const ServerAccess &server = {});
    ~MainWindow() override;

    // Saves the known hosts, disconnects and ends all background work. First waits for devices that are being flashed,
    // and for jobs that clean up on a device. Called however the program ends.
    void shut_down();
    // Keeps a half-typed number from being sent when the windows disappear at the end of the program.
    static void drop_typed_number();

    QWidget *widget() override { return this; }
    void show_status(const QString &message, const QString &icon = "warning", const QString &message_id = {}) override;
    void hide_status(const QString &message_id) override;
    PluginBase *show_plugin(const QString &uid) override { return device_tabs_->show_plugin(uid); }
    void show_quorb_update(const QString &url_part) override;
    void show_quorblet_update(const QString &parent_uid, const QString &port) override;
    void show_extension_update(const QString &master_uid) override;
    void show_oxa_quorb_update() override;
    void remove_device_tab(const QString &uid) override;
    void hack_to_remove_oxa_quorb_tab(const QString &uid) override;
    void update_tree_view() override;

protected:
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void follow_connection();
    void follow_devices();
    void build_options();
    void build_tools();
    void show_next_tab(int step);

    void connect_clicked();
    void disconnect_clicked();
    void update_ui_state();
    void count_session_losts(int count);
    void fw_versions_fetched(const UpdateSearch::Result &result);
    void show_search_error(int error);

    // Tool windows are created when they are first opened, and then kept.
    template <class Window> Window *find_tool_window() const;
    template <class Window>
    Window *open_tool_window(const ToolFactory<Window> &make = [](QWidget *parent) { return new Window(parent); });
    UpdatesWindow *open_updates_window();
    void show_updates();

    const std::unique_ptr<UpdateSearch> update_search_;
    Connection connection_;
    LongTabWidget *const tab_widget_;
    SetupPage *const setup_page_;
    DeviceTabs *device_tabs_;
    std::vector<ToolWindow *> tool_windows_;
    QTimer disconnecting_; // runs while jobs clean up before the connection is closed
    QDeadlineTimer clean_up_limit_;
    QPointer<QWidget> focus_before_connecting_; // a disabled window loses its focus
    QString last_status_message_id_;
    int oxa_session_losts_ = 0;
    std::future<void> saving_; // saves the known hosts
    bool shut_down_ = false;
};
