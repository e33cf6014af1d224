#include <memory>

#include <QRegularExpression>
#include <QTextEdit>
#include <QVBoxLayout>

#include "bindings/ip_connection.h"
#include "bindings/quorb_oxa.h"
#include "core/async_call.h"
#include "core/inventory.h"
#include "core/job.h"
#include "flashing/version_lists.h"
#include "oxa/board/file.h"
#include "oxa/board/power.h"
#include "oxa/console/console.h"
#include "oxa/import_export.h"
#include "oxa/programs/program.h"
#include "oxa/settings/settings.h"
#include "oxa/software_update.h"
#include "oxa/status/extension.h"
#include "oxa/status/overview.h"
#include "oxa/status/versions.h"
#include "plugin_system/device_tab.h"
#include "plugin_system/main_window_services.h"
#include "plugin_system/messages.h"
#include "plugin_system/tab_window.h"
#include "widgets/controls.h"

namespace oxa {

namespace {

const QString VERSIONS_ERROR = "oxa_bindings_version_success_error"; // id of the status message

ImageVersion parse_image_version(const QString &text) {
    static const QRegularExpression PATTERN(R"(^(\d+)\.(\d+)\s+\((.+)\))");
    const QRegularExpressionMatch match = PATTERN.match(text);
    if (!match.hasMatch())
        return {};
    return {text, {match.captured(1).toInt(), match.captured(2).toInt()}, match.captured(3)};
}

std::shared_ptr<ExtensionInfo> make_extension_info(const KeyValues &config, int index,
                                                   const std::shared_ptr<DeviceInfo> &board) {
    static const QStringList NAMES{"Unknown",        "Chibi Extension",    "RS485 Extension",
                                   "WIFI Extension", "Ethernet Extension", "WIFI Extension 2.0"};
    auto extension = std::make_shared<ExtensionInfo>(); // no extension_type, since this board can't update its firmware
    extension->name = NAMES.value(config.value("type").toInt(), NAMES.first());
    extension->position = "ext" + QString::number(index);
    extension->master_info = board;
    return extension;
}

// Reads the files in which the device daemon describes the extensions. It writes them when it starts.
OXATabExtension::Configs read_extensions(const Session &session) {
    OXATabExtension::Configs configs;
    for (size_t i = 0; i < configs.size(); ++i) {
        const QString path = QString("/tmp/extension_position_%1.conf").arg(i);
        try {
            const QByteArray text = session.retry([&] { return read_file(session, path); });
            configs[i] = KeyValues::parse(QString::fromUtf8(text)).value_or(KeyValues());
        } catch (const BoardError &) { // no extension
        }
    }
    return configs;
}

void show_versions_error(const QString &text) {
    if (MainWindowServices *window = get_main_window())
        window->show_status(text.toHtmlEscaped(), "warning", VERSIONS_ERROR);
}

// Lets the tab bar beside the pages scroll. QTabWidget would ask for enough height to show all tabs as soon as a page
// has wrapping text.
class Pages final : public QTabWidget {
    int heightForWidth(int width) const override {
        const QWidget *page = currentWidget();
        if (!page)
            return minimumSizeHint().height();
        const QSize frame = size() - page->parentWidget()->size();
        return std::max(minimumSizeHint().height(), page->heightForWidth(width - frame.width()) + frame.height());
    }
};

} // namespace

// Tab of the OXA Quorb, a small Linux computer in the stack. All pages share one session, which ends with the tab.
class OXA final : public DeviceTab<QuorbOXA> {
public:
    OXA(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info);

    bool has_custom_version(QLabel *label_version_name, QLabel *label_version) override;
    void show_extension(int index) override;
    void show_software_update() override;
    HealthReader health_reader() const override { return {}; }

private:
    void start() override { set_focus(true); }
    void stop() override { set_focus(false); }
    void destroy() override { keeper_ = nullptr; }
    void show_updates() override;

    void add_system_actions();
    void end_board(const QString &action, void (*end)(const Session &, const ScriptRunner &));

    void session_opened(const Session &session);
    void build_pages();
    void show_fatal_error(const QString &title, const Failure &failure);
    void query_image_version();
    void query_extensions(const std::function<void()> &on_end = {});
    void query_software_versions();
    void software_versions_read(const nlohmann::ordered_json &versions);
    void show_software_versions(const nlohmann::ordered_json &versions);
    void set_focus(bool focused);

    QLabel *const discovering_;
    QTabWidget *const pages_;
    FocusRouter *const focus_;
    QPointer<QLabel> label_version_;
    OXATabExtension *extension_page_ = nullptr;
    std::unique_ptr<BoardContext> board_; // null until the session is open
    std::unique_ptr<SessionKeeper> keeper_;
    QPointer<OXAUpdateQuenloSoftwareDialog> update_dialog_;
    std::function<void()> update_;
    bool running_ = false;
};

OXA::OXA(IPConnection &ipcon, std::shared_ptr<DeviceInfo> info)
    : DeviceTab(ipcon, std::move(info)),
      discovering_(named(new QLabel("Discovering Image Version..."), "Discovering")),
      pages_(new Pages),
      focus_(new FocusRouter(pages_)) {
    discovering_->setTextFormat(Qt::PlainText);
    discovering_->setAlignment(Qt::AlignCenter);
    discovering_->setWordWrap(true);
    pages_->setObjectName("tab_widget");
    pages_->setTabPosition(QTabWidget::West);
    reduce_tab_padding(pages_);
    pages_->hide();
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(discovering_);
    layout->addWidget(pages_);
    add_system_actions();

    const auto count_time_out = [tab = QPointer<QObject>(this), this] {
        deliver(tab, [this] { increase_error_count(); });
    };
    run_job(
        this, [device = device, count_time_out] { return Session(device, count_time_out); },
        [this](const Session &session) { session_opened(session); },
        [this](const Failure &failure) { show_fatal_error("Could not create session", failure); });
}

void OXA::session_opened(const Session &session) {
    keeper_ = std::make_unique<SessionKeeper>(session);
    connect(keeper_.get(), &SessionKeeper::lost, this, [uid = device_info()->uid.get(), &ipcon = connection()] {
        MainWindowServices *window = get_main_window();
        if (!window)
            return;
        window->hack_to_remove_oxa_quorb_tab(uid);
        // If the board has only restarted, it answers and gets a new tab.
        async_call(window->widget(), [&ipcon] { ipcon.enumerate(); }, Ignore{}, Ignore{});
    });
    board_.reset(new BoardContext{*this, session});
    build_pages();
    queue([&ipcon = connection()] { ipcon.enumerate(); }, Ignore{}, OnFailure::ignore);
    query_image_version();
}

void OXA::build_pages() {
    focus_->add_page(new OXATabOverview(*board_), "Overview");
    focus_->add_page(new OXATabSettings(*board_), "Settings");
    focus_->add_page(new OXATabProgram(*board_), "Program");
    focus_->add_page(new OXATabConsole(*board_), "Console");
    focus_->add_page(new OXATabVersions(*board_), "Versions");
    focus_->add_page(extension_page_ = new OXATabExtension(*board_), "Extension");
    connect(extension_page_, &OXATabExtension::config_replaced, this, [this] { query_extensions(); });
    focus_->add_page(new OXATabImportExport(*board_), "Import/Export");
}

void OXA::show_fatal_error(const QString &title, const Failure &failure) {
    auto *details = new QTextEdit;
    details->setReadOnly(true);
    details->setPlainText(failure.report());
    auto *error = new QLabel("Error: " + failure.text());
    error->setTextFormat(Qt::PlainText);
    error->setWordWrap(true);
    discovering_->setText(title);
    discovering_->setStyleSheet("font-weight: bold");
    layout()->addWidget(error);
    layout()->addWidget(details);
}

void OXA::query_image_version() {
    run_job(
        this,
        [session = board_->session] {
            const auto read = [&] { return read_file(session, "/etc/qn_image_version", 256); };
            return QString::fromUtf8(session.retry(read)).trimmed();
        },
        [this](const QString &text) {
            const ImageVersion version = parse_image_version(text);
            if (label_version_)
                label_version_->setText(text);
            if (version.text.isEmpty()) {
                discovering_->setText("Error: Could not parse Image Version: " + text);
            } else {
                board_->image_version = version;
                discovering_->hide();
                pages_->show();
                set_focus(running_);
                device_info()->firmware_version_installed = Version{version.number.first, version.number.second, 0};
                inventory().update_firmware_version_latest(*device_info());
                inventory().sync();
            }
            query_extensions([this] { query_software_versions(); });
        },
        [this](const Failure &failure) {
            discovering_->setText("Error: Could not read Image Version: " + failure.text());
        });
}

void OXA::query_extensions(const std::function<void()> &on_end) {
    run_job(
        this, [session = board_->session] { return read_extensions(session); },
        [this, on_end](const OXATabExtension::Configs &configs) {
            for (int i = 0; i < int(configs.size()); ++i)
                device_info()->extensions[size_t(i)] =
                    configs[size_t(i)] ? make_extension_info(*configs[size_t(i)], i, device_info()) : nullptr;
            device_info()->mark_as_changed();
            inventory().sync();
            extension_page_->extension_query_finished(configs);
            if (on_end)
                on_end();
        },
        [this, on_end](const Failure &failure) {
            handle_failure(failure, OnFailure::ignore); // the session has counted it
            if (on_end)
                on_end();
        });
}

void OXA::query_software_versions() {
    run_job(
        this, [scripts = board_->scripts] { return scripts.run_json("update_qn_software_get_installed_versions"); },
        [this](const nlohmann::ordered_json &versions) { software_versions_read(versions); },
        [this](const Failure &failure) {
            if (!board_->session.has_ended()) // no error if the user has disconnected
                show_versions_error("Failed to query OXA Quorb bindings versions: " + failure.text());
        });
}

void OXA::software_versions_read(const nlohmann::ordered_json &versions) {
    try {
        show_software_versions(versions);
    } catch (const nlohmann::json::exception &error) {
        show_versions_error(QString("Failed to parse OXA Quorb bindings versions as JSON: %1").arg(error.what()));
    }
}

void OXA::show_software_versions(const nlohmann::ordered_json &versions) {
    std::vector<std::shared_ptr<BindingsInfo>> bindings;
    for (const auto &[url_part, version] : versions.at("bindings").items()) {
        bindings.push_back(std::make_shared<BindingsInfo>(QString::fromStdString(url_part)));
        bindings.back()->firmware_version_installed =
            parse_version(QString::fromStdString(version)).value_or(Version());
    }
    const auto quorbv = std::make_shared<ToolInfo>("Quorb Viewer", "quorbv");
    quorbv->firmware_version_installed =
        parse_version(QString::fromStdString(versions.at("quorbv"))).value_or(Version());

    const auto board = std::dynamic_pointer_cast<QuorbOXAInfo>(device_info());
    board->bindings_infos = bindings;
    board->quorbv_info = quorbv;
    inventory().update_firmware_version_latest(*board);
    inventory().sync();
    if (MainWindowServices *window = get_main_window())
        window->hide_status(VERSIONS_ERROR);
}

void OXA::set_focus(bool focused) {
    running_ = focused;
    focus_->set_focus(focused && !pages_->isHidden());
}

bool OXA::has_custom_version(QLabel *label_version_name, QLabel *label_version) {
    if (label_version_name)
        label_version_name->setText("Image Version:");
    if (label_version) {
        label_version_ = label_version;
        if (board_ && !board_->image_version.text.isEmpty())
            label_version->setText(board_->image_version.text);
    }
    return true;
}

void OXA::show_extension(int index) {
    if (!extension_page_)
        return;
    pages_->setCurrentWidget(extension_page_);
    extension_page_->show_extension(index);
}

void OXA::add_system_actions() {
    const auto add = [this](const QString &text, const std::function<void()> &f) {
        auto *action = new QAction(text, this);
        connect(action, &QAction::triggered, this, [this, f] {
            if (board_ && !board_->image_version.text.isEmpty())
                f();
        });
        return action;
    };
    add_action({0,
                "System",
                {add("Restart Quorb Daemon",
                     [this] { run_job(this, [scripts = board_->scripts] { restart_daemon(scripts); }); }),
                 add("Reboot OXA Quorb", [this] { end_board("reboot", reboot); }),
                 add("Shut down OXA Quorb", [this] { end_board("shutdown", shut_down); }),
                 add("Update Quenlo Software", [this] { show_software_update(); })}});
}

void OXA::end_board(const QString &action, void (*end)(const Session &, const ScriptRunner &)) {
    run_job(
        this, [session = board_->session, scripts = board_->scripts, end] { end(session, scripts); }, Ignore{},
        [action](const Failure &failure) {
            show_error(QString("Failed to %1 OXA Quorb").arg(action), failure.text());
        });
}

void OXA::show_software_update() {
    if (!board_ || board_->image_version.text.isEmpty() || update_dialog_)
        return;
    update_dialog_ = new OXAUpdateQuenloSoftwareDialog(this, *board_);
    connect(update_dialog_, &OXAUpdateQuenloSoftwareDialog::installed_versions_read, this,
            &OXA::software_versions_read);
    connect(update_dialog_, &QDialog::finished, this, &OXA::query_software_versions);
    update_dialog_->open();
}

void OXA::show_updates() {
    const auto &board = dynamic_cast<const QuorbOXAInfo &>(*device_info());
    const bool quorbv = board.has_quorbv_update();
    const bool bindings =
        std::ranges::any_of(board.bindings_infos.get(), [](const auto &info) { return info->has_update(); });
    const bool old_image = board.firmware_version_installed.get() < QuorbOXAInfo::FIRST_IMAGE_WITH_SOFTWARE_UPDATES;

    QString software, tool_tip; // software updates come first, unless the image is too old to install them
    if ((quorbv || bindings) && !(board.has_update() && old_image)) {
        software = quorbv && bindings ? "Bindings and Quorb Viewer" : bindings ? "Bindings" : "Quorb Viewer";
        tool_tip = quorbv && bindings ? "Binding and Quorb Viewer Updates"
                   : bindings         ? "Binding Updates"
                                      : "Quorb Viewer Update";
        update_ = [this] { show_software_update(); };
    } else if (board.has_update()) {
        software = "Image";
        tool_tip = "Image Update";
        update_ = [info = device_info()] { open_update(*info); };
    }

    TabWindow *window = device_info()->tab_window;
    if (QAbstractButton *button = info_bar.button_update) {
        button->setVisible(!software.isEmpty());
        button->setText("Update " + software + " for OXA Quorb");
        button->disconnect(SIGNAL(clicked(bool)));
        connect(button, &QAbstractButton::clicked, this, [this] { update_(); });
    }
    if (software.isEmpty())
        window->hide_update_tab_button();
    else
        window->show_update_tab_button(tool_tip + " for OXA Quorb available", [this] { update_(); });
}

static const RegisterTab<OXA> registered{"oxa"};

} // namespace oxa
