#include "main_window/main_window.h"

#include <utility>

#include <QAbstractSpinBox>
#include <QApplication>
#include <QCloseEvent>
#include <QMessageBox>
#include <QShortcut>
#include <QStatusBar>
#include <QTabBar>
#include <QUrl>
#include <QWindow>

#include "core/async_call.h"
#include "core/callback_emulator.h"
#include "core/inventory.h"
#include "core/job.h"
#include "core/resources.h"
#include "core/settings.h"
#include "data_logger/windows/setup_dialog.h"
#include "main_window/advanced_window.h"
#include "main_window/developer_window.h"
#include "main_window/device_tree.h"
#include "main_window/health_monitor_window.h"
#include "main_window/host_fields.h"
#include "main_window/setup_page.h"
#include "plugin_system/messages.h"
#include "plugin_system/plugin_base.h"
#include "plugin_system/tab_window.h"
#include "widgets/utilities.h"

using namespace std::chrono_literals;

static constexpr auto CLEAN_UP_LIMIT = 5s; // for jobs that clean up on a device before the disconnect
static const QString SEARCH_ERROR = "fw_versions_fetched_error"; // ID of its status message

// Runs queued calls, stops polling and jobs, and joins their threads. Disconnect first, or it waits for devices.
static void end_background_work() {
    async_stop_thread();
    CallbackEmulator::join_all();
    wait_for_jobs();
}

namespace {

// Hides a loss of focus from the focused number field, so that the user can finish a half-typed number afterwards.
class TypingKeeper final : public QObject {
public:
    TypingKeeper() : field_(qobject_cast<QAbstractSpinBox *>(QApplication::focusWidget())) {
        if (field_)
            field_->installEventFilter(this);
    }

    // For a tab that is left meanwhile, e.g. because the connection is lost. It is stopped, so the number isn't sent.
    void drop() {
        if (!field_ || field_->isVisible()) // a detached tab stays open
            return;
        field_->removeEventFilter(this);
        QFocusEvent lost(QEvent::FocusOut);
        QApplication::sendEvent(std::exchange(field_, nullptr), &lost);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override { return event->type() == QEvent::FocusOut; }

private:
    QPointer<QAbstractSpinBox> field_;
};

} // namespace

template <class Window> Window *MainWindow::find_tool_window() const {
    for (ToolWindow *known : tool_windows_) {
        if (auto *window = dynamic_cast<Window *>(known))
            return window;
    }
    return nullptr;
}

template <class Window> Window *MainWindow::open_tool_window(const ToolFactory<Window> &make) {
    auto *window = find_tool_window<Window>();
    if (window)
        window->refresh();
    else
        tool_windows_.push_back(window = make(this));
    window->set_ipcon_available(connection_.state() == Connection::State::connected);
    bring_to_front(window);
    return window;
}

MainWindow::MainWindow(const ServerAccess &server)
    : update_search_(server.make_update_search([this](const auto &result) { fw_versions_fetched(result); })),
      tab_widget_(new LongTabWidget),
      setup_page_(new SetupPage(get_host_infos(HOST_INFO_COUNT))) {
    setWindowTitle("Quorb Viewer " + get_quorbv_full_version());
    resize(950, 600);
    setCentralWidget(tab_widget_);
    tab_widget_->addTab(setup_page_, "&Setup");
    tab_widget_->setMovable(true);
    tab_widget_->setUsesScrollButtons(true);
    tab_widget_->tabBar()->installEventFilter(this);
    device_tabs_ = new DeviceTabs(tab_widget_, connection_.ipcon());

    async_start_thread();
    set_main_window(this);
    follow_connection();
    follow_devices();
    build_options();
    build_tools();
    // Shortcuts, because selectors and nested tab widgets would consume these keys.
    for (const auto &[keys, step] : {std::pair("Ctrl+Tab", 1), {"Ctrl+Shift+Tab", -1}})
        connect(new QShortcut(QKeySequence(keys), this), &QShortcut::activated, this,
                [this, step = step] { show_next_tab(step); });
    update_ui_state();
    setup_page_->button_connect->setFocus();
}

MainWindow::~MainWindow() {
    shut_down();
    // Destroyed first, since they may still use the connection.
    delete device_tabs_;
    qDeleteAll(tool_windows_);
    delete takeCentralWidget();
    end_background_work(); // work may have started since shut_down()
    set_main_window(nullptr);
}

void MainWindow::follow_connection() {
    connect(setup_page_->button_connect, &QPushButton::clicked, this, &MainWindow::connect_clicked);
    connect(setup_page_->host_fields, &HostFields::return_pressed, this, &MainWindow::connect_clicked);

    connect(&disconnecting_, &QTimer::timeout, this, [this] {
        if (clean_up_limit_.hasExpired() || !begin_clean_ups())
            connection_.do_disconnect();
    });
    connect(&connection_, &Connection::state_changed, this, &MainWindow::update_ui_state);
    connect(&connection_, &Connection::established, setup_page_->host_fields, &HostFields::move_to_front);
    connect(&connection_, &Connection::enumerated, device_tabs_, &DeviceTabs::enumerated);
    connect(&connection_, &Connection::disconnecting, this, [this] {
        device_tabs_->reset_view();
        setup_page_->tree_devices->update_tree_view();
    });
    connect(&connection_, &Connection::auto_reconnects_changed, this, [this](int count) {
        setup_page_->show_auto_reconnects(count);
        if (count == 0)
            count_session_losts(0);
    });
    connect(&connection_, &Connection::failed, this, [](const QString &text) { show_error("Connection", text); });
}

void MainWindow::follow_devices() {
    connect(device_tabs_, &DeviceTabs::hot_plugged, this, [this](const QString &parent_uid) {
        show_status("Hot plugging is not supported! Please reset Quorb with UID " + parent_uid.toHtmlEscaped() +
                        " and reconnect Quorb Viewer.",
                    "warning", "mainwindow_hotplug");
    });

    DeviceTree *tree = setup_page_->tree_devices;
    connect(tree, &DeviceTree::device_activated, this, &MainWindow::show_plugin);
    connect(tree, &DeviceTree::extension_activated, this, [this](const QString &uid, int index) {
        if (PluginBase *plugin = show_plugin(uid))
            plugin->show_extension(index);
    });

    auto *updates = new IconButton(load_pixmap("update-icon-normal.png"), load_pixmap("update-icon-hover.png"), this);
    updates->setObjectName("button_updates_available");
    updates->setToolTip("Updates available");
    updates->setAccessibleName("Updates available");
    updates->hide();
    connect(updates, &IconButton::clicked, this, &MainWindow::show_updates);
    connect(tree, &DeviceTree::updated, this, [this, updates](bool any_update) {
        QTabBar *bar = tab_widget_->tabBar();
        const int setup = tab_widget_->indexOf(setup_page_);
        QWidget *button = any_update ? updates : nullptr;
        if (bar->tabButton(setup, QTabBar::RightSide) != button) // setting the same one again would hide it
            bar->setTabButton(setup, QTabBar::RightSide, button);
        if (auto *flashing = find_tool_window<UpdatesWindow>(); flashing && flashing->isVisible())
            flashing->refresh();
    });
}

void MainWindow::build_options() {
    QCheckBox *fusion = setup_page_->check_fusion_gui_style;
    fusion->setChecked(get_use_fusion_gui_style());
    connect(fusion, &QCheckBox::toggled, this, [](bool use) {
        set_use_fusion_gui_style(use);
        show_information("GUI Style", "GUI style change will be applied on next Quorb Viewer start.");
    });

    QCheckBox *search = setup_page_->check_auto_search_for_updates;
    search->setChecked(get_auto_search_for_updates());
    const auto run_search = [this](bool run) {
        run ? update_search_->start() : update_search_->stop();
        if (!run)
            hide_status(SEARCH_ERROR);
    };
    connect(search, &QCheckBox::toggled, this, [run_search](bool on) {
        set_auto_search_for_updates(on);
        run_search(on);
    });
    run_search(search->isChecked());
}

void MainWindow::show_next_tab(int step) {
    const int count = tab_widget_->count();
    int index = tab_widget_->currentIndex();
    do
        index = (index + step + count) % count;
    while (!tab_widget_->isTabEnabled(index)); // the setup page is always enabled
    tab_widget_->setCurrentIndex(index);
}

void MainWindow::build_tools() {
    connect(setup_page_->button_flashing, &QPushButton::clicked, this, &MainWindow::show_updates);
    connect(setup_page_->button_advanced, &QPushButton::clicked, this, [this] { open_tool_window<AdvancedWindow>(); });
    connect(setup_page_->button_data_logger, &QPushButton::clicked, this, [this] {
        open_tool_window<SetupDialog>(
            [this](QWidget *parent) { return new SetupDialog(parent, setup_page_->host_fields->host_infos()); });
    });
    connect(setup_page_->button_health_monitor, &QPushButton::clicked, this,
            [this] { open_tool_window<HealthMonitorWindow>(); });
    connect(new QShortcut(QKeySequence("Ctrl+Shift+X"), this), &QShortcut::activated, this,
            [this] { open_tool_window<DeveloperWindow>(); });
}

void MainWindow::connect_clicked() {
    if (connection_.state() == Connection::State::disconnected)
        connection_.connect_to(setup_page_->host_fields->choose());
    else
        disconnect_clicked();
}

// Lets jobs clean up first, e.g. an upload that was just cancelled. A second click disconnects at once.
void MainWindow::disconnect_clicked() {
    if (disconnecting_.isActive() || connection_.state() != Connection::State::connected || !begin_clean_ups())
        return connection_.do_disconnect();
    clean_up_limit_.setRemainingTime(CLEAN_UP_LIMIT);
    disconnecting_.start(10ms);
}

void MainWindow::update_ui_state() {
    const Connection::State state = connection_.state();
    if (state == Connection::State::disconnected)
        disconnecting_.stop();
    if (state == Connection::State::connecting) {
        focus_before_connecting_ = focusWidget();
        setup_page_->show_state(state);
        return setEnabled(false);
    }
    setup_page_->show_state(state);
    setEnabled(true);
    if (focus_before_connecting_)
        focus_before_connecting_->setFocus();
    focus_before_connecting_ = nullptr;

    if (state == Connection::State::connected) {
        device_tabs_->resume();
    } else {
        hide_status("mainwindow_hotplug");
        device_tabs_->pause();
    }
    for (ToolWindow *window : tool_windows_)
        window->set_ipcon_available(state == Connection::State::connected);
}

void MainWindow::count_session_losts(int count) {
    oxa_session_losts_ = count;
    setup_page_->show_session_losts(count);
}

UpdatesWindow *MainWindow::open_updates_window() {
    return open_tool_window<UpdatesWindow>([this](QWidget *parent) {
        auto *window = new UpdatesWindow(parent, *update_search_);
        connect(window, &UpdatesWindow::flashing, device_tabs_, &DeviceTabs::hold);
        // Without a connection, the device would be left half-written.
        connect(window, &UpdatesWindow::flashing, &disconnecting_, &QTimer::stop);
        return window;
    });
}

void MainWindow::show_updates() {
    open_updates_window()->show_updates();
}

void MainWindow::show_quorb_update(const QString &url_part) {
    open_updates_window()->show_quorb_update(url_part);
}

void MainWindow::show_quorblet_update(const QString &parent_uid, const QString &port) {
    open_updates_window()->show_quorblet_update(parent_uid, port);
}

void MainWindow::show_extension_update(const QString &master_uid) {
    open_updates_window()->show_extension_update(master_uid);
}

void MainWindow::show_oxa_quorb_update() {
    show_information("OXA Quorb Update",
                     QString("To update the OXA Quorb Image, please follow the instructions <a href=\"%1\">here</a>.")
                         .arg(get_address("Documentation") + "/oxa_quorb/image"),
                     this, Qt::RichText);
}

void MainWindow::fw_versions_fetched(const UpdateSearch::Result &result) {
    if (const auto *latest = std::get_if<LatestFirmwares>(&result)) {
        hide_status(SEARCH_ERROR);
        inventory().update_latest_fws(*latest);
        set_latest_quorbv_version(inventory().get_info(Inventory::UID_QUORBV)->firmware_version_latest);
    } else {
        show_search_error(std::get<int>(result));
        inventory().reset_latest_fws();
    }
    if (auto *flashing = find_tool_window<UpdatesWindow>())
        flashing->fw_versions_fetched(result);
}

void MainWindow::show_search_error(int error) {
    const QString server = QUrl(get_address("DownloadServer")).host();
    QString message = "Update information could not be downloaded from " + server + ".<br/>";
    if (const QString question = question_for_user(error); !question.isEmpty()) {
        message += question;
    } else if (error == ERROR_UNKNOWN_WHILE_DOWNLOADING) {
        message += "Will retry later.";
    } else {
        message = QString("Update information on %1 is malformed (error code %2).<br/>Please report this error to "
                          "<a href=\"mailto:%3\">%3</a>.")
                      .arg(server, QString::number(error), get_address("Support"));
    }
    show_status(message, "warning", SEARCH_ERROR);
}

void MainWindow::show_status(const QString &message, const QString &icon, const QString &message_id) {
    auto *bar = new QStatusBar;
    if (icon != "none") {
        auto *picture = new QLabel;
        picture->setPixmap(load_pixmap("warning-icon-16.png"));
        bar->addWidget(picture);
    }
    auto *text = new QLabel(message);
    text->setObjectName("label_status_message");
    text->setTextFormat(Qt::RichText);
    text->setOpenExternalLinks(true);
    text->setWordWrap(true); // or a long message would widen the window
    bar->addWidget(text, 1);
    setStatusBar(bar);
    last_status_message_id_ = message_id;
}

void MainWindow::hide_status(const QString &message_id) {
    if (last_status_message_id_ == message_id)
        setStatusBar(nullptr);
}

void MainWindow::remove_device_tab(const QString &uid) {
    device_tabs_->remove_device_tab(uid);
    setup_page_->tree_devices->update_tree_view();
}

void MainWindow::hack_to_remove_oxa_quorb_tab(const QString &uid) {
    if (!inventory().get_device_info(uid))
        return;
    remove_device_tab(uid);
    count_session_losts(oxa_session_losts_ + 1);
}

void MainWindow::update_tree_view() {
    setup_page_->tree_devices->update_soon(); // every board calls this after it has answered
}

void MainWindow::closeEvent(QCloseEvent *event) {
    if (const auto *logger = find_tool_window<SetupDialog>(); logger && logger->is_logging()) {
        TypingKeeper typed; // the question takes the focus
        connect(tab_widget_, &QTabWidget::currentChanged, &typed, &TypingKeeper::drop);
        const auto answer = QMessageBox::question(
            this, "Message", "The Data Logger is running. Are you sure you want to exit the program?",
            QMessageBox::Yes | QMessageBox::No, QMessageBox::No);
        if (answer != QMessageBox::Yes)
            return event->ignore();
    }
    event->accept();
    shut_down();
    QApplication::quit();
}

void MainWindow::drop_typed_number() {
    if (auto *field = qobject_cast<QAbstractSpinBox *>(QApplication::focusWidget()))
        field->blockSignals(true);
}

// May be called again while it is running: a step that uses the display may find it lost, which also ends the program.
void MainWindow::shut_down() {
    if (shut_down_)
        return;
    drop_typed_number();
    // The rest may take seconds if a device is being flashed or doesn't answer.
    if (isVisible()) {
        hide();
        for (QWidget *window : QApplication::topLevelWidgets())
            window->hide();
    }
    if (auto *logger = find_tool_window<SetupDialog>())
        logger->stop_logging();
    if (auto *flashing = find_tool_window<UpdatesWindow>())
        flashing->finish_flashing();
    if (connection_.state() == Connection::State::connected)
        finish_clean_ups(CLEAN_UP_LIMIT); // e.g. of an upload, which removes its files
    connection_.do_disconnect();
    end_background_work();
    update_search_->stop();
    // Last, since the user may have to unlock the keyring first. Saving has its own thread, so that it continues if the
    // display is lost meanwhile. After that, processing events would end the process.
    if (!saving_.valid())
        saving_ =
            std::async(std::launch::async, [hosts = setup_page_->host_fields->host_infos()] { set_host_infos(hosts); });
    const auto has_display = [this] { return windowHandle() && windowHandle()->handle(); };
    while (has_display() && saving_.wait_for(10ms) == std::future_status::timeout)
        QApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    saving_.wait();
    shut_down_ = true;
}

bool MainWindow::eventFilter(QObject *watched, QEvent *event) {
    // The cursor shows that tabs can be moved.
    if (event->type() == QEvent::MouseButtonPress && static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton)
        tab_widget_->tabBar()->setCursor(Qt::SizeHorCursor);
    else if (event->type() == QEvent::MouseButtonRelease)
        tab_widget_->tabBar()->unsetCursor();
    return QMainWindow::eventFilter(watched, event);
}
