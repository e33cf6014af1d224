#include "flashing/windows/quorblet_page.h"

#include <QFileInfo>
#include <QHBoxLayout>
#include <QSignalBlocker>

#include "bindings/error.h"
#include "bindings/uid.h"
#include "core/job.h"
#include "flashing/windows/quorblet_update.h"
#include "plugin_system/plugin_base.h"
#include "widgets/controls.h"

namespace {

const QString TITLE = "Quorblet", NO_QUORB = "No Quorb found";
constexpr int MODULE_ROLE = Qt::UserRole + 1; // UID of the module at a port
const QString ARCHIVES = "Firmwares(*.zbin);;All Files(*)", PLUGINS = "Firmwares(*.bin);;All Files(*)";

bool is_module_without_parent(const std::shared_ptr<DeviceInfo> &info) {
    return info->flashable_like_quorblet && info->reverse_connection.expired();
}

// Returns the UID, or an error message if text is invalid.
std::variant<QString, uint32_t> parse_uid(const QString &text) {
    if (text.isEmpty())
        return "UID cannot be empty";
    for (const QChar character : text) {
        if (BASE58.find(character.toLatin1()) == std::string_view::npos)
            return QString("UID cannot contain '%1'").arg(character);
    }
    uint64_t uid;
    try {
        uid = base58decode(text.toStdString());
    } catch (const Error &) { // doesn't even fit into 64 bits
        return "UID is too long";
    }
    if (uid > std::numeric_limits<uint32_t>::max())
        return "UID is too long";
    if (uid <= 1) // 0 addresses all devices, 1 is the daemon
        return "UID is invalid";
    return uint32_t(uid);
}

} // namespace

QuorbletPage::QuorbletPage(FlashTasks &tasks)
    : tasks_(tasks),
      parent_(new QComboBox),
      port_(new QComboBox),
      button_flash_(named(new QPushButton("Flash"), "Quorblet Flash")),
      uid_(new QLineEdit),
      button_uid_load_(named(new QPushButton("Load UID"))),
      button_uid_save_(named(new QPushButton("Save UID"))) {
    QFormLayout *form = form_layout(this);
    add_row(form, "Parent:", parent_);
    add_row(form, "Port:", port_);
    plugin_ = new FirmwareChooser(form, {.label = "Plugin:",
                                         .name = "Quorblet Plugin",
                                         .browse = "Open Plugin",
                                         .filter = PLUGINS,
                                         .missing = "Specified custom plugin file is missing or not a regular file!"});
    form->addRow("", button_flash_);
    add_row(form, "UID:", uid_);
    auto *uid_buttons = new QHBoxLayout;
    uid_buttons->addWidget(button_uid_load_);
    uid_buttons->addWidget(button_uid_save_);
    form->addRow("", uid_buttons);

    connect(parent_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        fill_ports({});
        show_module();
    });
    connect(port_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] { show_module(); });
    connect(plugin_, &FirmwareChooser::changed, this, &QuorbletPage::update_ui_state);
    connect(button_flash_, &QPushButton::clicked, this, &QuorbletPage::plugin_save_clicked);
    connect(button_uid_load_, &QPushButton::clicked, this, &QuorbletPage::uid_load_clicked);
    connect(button_uid_save_, &QPushButton::clicked, this, &QuorbletPage::uid_save_clicked);
    refresh({});
}

void QuorbletPage::refresh(const LatestFirmwares::Table &plugins) {
    plugin_->set_published(plugins);
    if (port_->currentIndex() >= 0)
        chosen_ = selection();
    // Select nothing while the chosen module is missing. Otherwise, "Flash" would write the chosen file to another one.
    fill_parents();
    fill_ports(chosen_);
    // Keep the user's choices while the module is the same.
    if (port_->currentIndex() >= 0 && selection() != chosen_)
        show_module();
    update_ui_state();
}

void QuorbletPage::tab_opened() {
    if (port_->currentIndex() < 0 && !plugin_->has_file()) {
        parent_->setCurrentIndex(std::max(0, parent_->currentIndex()));
        fill_ports({});
    }
    show_module();
}

bool QuorbletPage::has_parent() const {
    return parent_->currentText() != NO_QUORB;
}

QuorbletPage::Selection QuorbletPage::selection() const {
    return {parent_->currentData().toString(), port_->currentData().toString(),
            port_->currentData(MODULE_ROLE).toString()};
}

void QuorbletPage::fill_parents() {
    const QSignalBlocker silent(parent_);
    parent_->clear();
    const auto infos = inventory().get_device_infos();
    if (std::ranges::any_of(infos, is_module_without_parent))
        parent_->addItem("None", "0");
    const int separator = parent_->count();
    for (const auto &info : infos) {
        if (!info->quorblet_ports.isEmpty())
            parent_->addItem(info->get_combo_item(), info->uid.get());
    }
    if (separator > 0 && parent_->count() > separator)
        parent_->insertSeparator(separator);
    const bool is_empty = parent_->count() == 0;
    if (is_empty)
        parent_->addItem(NO_QUORB);
    parent_->setCurrentIndex(is_empty ? 0 : parent_->findData(chosen_.parent));
}

void QuorbletPage::fill_ports(const Selection &chosen) {
    const QSignalBlocker silent(port_);
    port_->clear();
    std::vector<DeviceInfo::Connection> modules;
    const auto parent = this->parent();
    if (parent) {
        modules = parent->connections_items();
        std::erase_if(modules, [](const auto &connection) { return !connection.second->flashable_like_quorblet; });
    } else if (selection().parent == "0") {
        for (const auto &info : inventory().get_device_infos()) {
            if (is_module_without_parent(info))
                modules.emplace_back(info->position, info);
        }
    }

    const auto add_port = [&](const QString &port, const DeviceInfo *module) {
        const QString letter = position_text(port);
        port_->addItem(module ? letter + ": " + module->get_combo_item() : letter, port);
        if (module)
            port_->setItemData(port_->count() - 1, module->uid.get(), MODULE_ROLE);
    };
    const QString ports = parent ? parent->quorblet_ports : QString();
    for (const QChar port : ports) {
        const auto module = std::ranges::find(modules, QString(port), &DeviceInfo::Connection::first);
        add_port(port, module == modules.end() ? nullptr : module->second.get());
    }
    for (const auto &[port, module] : modules) { // behind an isolator, for example
        if (port.isEmpty() || !ports.contains(port))
            add_port(port, module.get());
    }

    if (chosen == Selection()) // select the first port with a module, or else the first port
        return port_->setCurrentIndex(std::max(0, port_->findData("?*", MODULE_ROLE, Qt::MatchWildcard)));
    int index = chosen.module.isEmpty() ? -1 : port_->findData(chosen.module, MODULE_ROLE);
    if (index < 0 && parent) // several modules without a parent may have the same port
        index = port_->findData(chosen.port);
    port_->setCurrentIndex(index);
}

void QuorbletPage::show_module(bool keep_custom) {
    uid_->clear();
    const auto module = this->module();
    const auto access = module_access();
    plugin_->set_filter(access && takes_archive(*access) ? ARCHIVES : PLUGINS);
    if (keep_custom && plugin_->has_file()) {
        plugin_->choose_custom();
    } else {
        plugin_->choose(module ? module->url_part.get() : QString());
        uid_->setText(module ? module->uid.get() : QString());
    }
    update_ui_state();
}

void QuorbletPage::show_quorblet(const QString &parent_uid, const QString &port) {
    const int parent = parent_->findData(parent_uid);
    parent_->setCurrentIndex(parent < 0 ? 0 : parent); // "None", if the parent isn't there
    port_->setCurrentIndex(std::max(0, port_->findData(port)));
    plugin_->forget_choice();
    show_module(false);
}

void QuorbletPage::update_ui_state() {
    const bool has_port = port_->currentIndex() >= 0;
    parent_->setEnabled(has_parent());
    port_->setEnabled(port_->count() > 0);
    for (QWidget *widget : std::initializer_list<QWidget *>{uid_, button_uid_load_, button_uid_save_})
        widget->setEnabled(has_port);
    button_flash_->setEnabled(has_port && plugin_->is_complete());
}

std::shared_ptr<DeviceInfo> QuorbletPage::parent() const {
    return inventory().get_device_info(parent_->currentData().toString());
}

std::shared_ptr<DeviceInfo> QuorbletPage::module() const {
    return inventory().get_device_info(port_->currentData(MODULE_ROLE).toString());
}

std::optional<ModuleAccess> QuorbletPage::module_access() const {
    return get_module_access(module().get(), parent().get(), port_->currentData().toString());
}

void QuorbletPage::plugin_save_clicked() {
    const std::optional<ModuleAccess> module = module_access();
    if (!module)
        return tasks_.show_failure(
            {TITLE, "Could not write Quorblet plugin: The tab of this Quorblet is not available."});
    tasks_.run([choice = plugin_->choice(), module = *module](FlashTask &task) -> TaskReport {
        const QByteArray plugin = choice.obtain(task, get_plugin_source(module), {TITLE, "Could not read plugin file"});
        const QString name = choice.is_custom() ? QFileInfo(choice.file).fileName() : choice.display_name;
        task.begin_writing();
        write_quorblet_plugin(module, plugin, name, task);

        const QString tail =
            takes_archive(module) ? "" : "\nNew plugin will be used after reset of the connected Quorb.";
        if (choice.is_custom())
            return {TITLE, "Successfully flashed plugin." + tail};
        return {TITLE,
                QString("Successfully flashed %1 Quorblet plugin %2.").arg(name, get_version_string(choice.version)) +
                    tail};
    });
}

void QuorbletPage::uid_load_clicked() {
    const std::optional<ModuleAccess> module = module_access();
    if (!module)
        return tasks_.show_failure({TITLE, "Could not read UID: The tab of this Quorblet is not available."});
    // The user may select another module or type a new UID before the module answers.
    const auto is_awaited = [this, asked = selection(), text = uid_->text()] {
        return selection() == asked && uid_->text() == text;
    };
    run_job(
        this, [module = *module] { return read_uid(module); },
        [this, is_awaited](uint32_t uid) {
            if (is_awaited())
                uid_->setText(QString::fromStdString(base58encode(uid)));
        },
        [this, is_awaited](const Failure &failure) {
            if (is_awaited())
                uid_->clear();
            try {
                std::rethrow_exception(failure.exception);
            } catch (const Error &error) {
                tasks_.show_failure({TITLE, "Could not read UID: " + error_to_name(error)});
            } catch (...) {
                ExceptionReporter::report(failure);
            }
        });
}

void QuorbletPage::uid_save_clicked() {
    const auto uid = parse_uid(uid_->text());
    if (const auto *fault = std::get_if<QString>(&uid))
        return tasks_.show_failure({TITLE, *fault});
    const std::optional<ModuleAccess> module = module_access();
    if (!module)
        return tasks_.show_failure({TITLE, "Could not write UID: The tab of this Quorblet is not available."});

    tasks_.run([uid = std::get<uint32_t>(uid), module = *module](FlashTask &task) -> TaskReport {
        task.begin_writing();
        task.reset("Writing UID", 0);
        const auto attempt = [](const char *failure, auto call) {
            try {
                return call();
            } catch (const Error &error) {
                throw TaskFailure(TITLE, failure + error_to_name(error));
            }
        };
        attempt("Could not write UID: ", [&] { write_uid(module, uid); });
        if (attempt("Could not read written UID: ", [&] { return read_uid(module); }) != uid)
            throw TaskFailure(TITLE, "Could not write UID: Verification failed");
        return {TITLE, "Successfully wrote UID.\nNew UID will be used after reset of the connected Quorb."};
    });
}
