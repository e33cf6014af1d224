#include "oxa/settings/openhab.h"

#include <algorithm>
#include <map>

#include <QComboBox>
#include <QFontDatabase>
#include <QInputDialog>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QRegularExpression>
#include <QSplitter>
#include <QStackedWidget>
#include <QVBoxLayout>

#include "core/job.h"
#include "oxa/board/file_changes.h"
#include "plugin_system/messages.h"

namespace oxa {

namespace {

using File = OXATabSettingsOpenHAB::File;

struct Kind {
    const char *directory; // also its key in the output of openhab_configs_list
    const char *suffix;
};
const Kind KINDS[] = {{"items", ".items"},         {"sitemaps", ".sitemap"}, {"rules", ".rules"},
                      {"persistence", ".persist"}, {"scripts", ".script"},   {"transform", ".transform"}};

QString get_directory(const Kind &kind, bool is_openhab2) {
    return QString(is_openhab2 ? "/etc/openhab2/" : "/etc/openhab/configurations/") + kind.directory;
}

std::vector<File> get_fixed_files(bool is_openhab2) {
    if (is_openhab2)
        return {{"quenlo.cfg", "/etc/openhab2/services/quenlo.cfg", false},
                {"org.ops4j.pax.logging.cfg", "/var/lib/openhab2/etc/org.ops4j.pax.logging.cfg", false}};
    return {{"openhab.cfg", "/etc/openhab/configurations/openhab.cfg", false},
            {"logback.xml", "/etc/openhab/logback.xml", false}};
}

// Groups files with the same base name, e.g. "home.items" and "home.rules". An entry without a name separates groups.
std::vector<File> arrange_files(const nlohmann::json &names, bool is_openhab2) {
    std::map<QString, std::vector<File>> groups;
    for (const Kind &kind : KINDS) {
        for (const auto &name : names.at(kind.directory)) {
            const QString text = QString::fromStdString(name);
            groups[text.chopped(int(strlen(kind.suffix)))].push_back(
                {text, get_directory(kind, is_openhab2) + '/' + text});
        }
    }
    std::vector<File> files = get_fixed_files(is_openhab2);
    for (auto &[base, group] : groups) {
        std::ranges::sort(group, {}, &File::name);
        files.push_back({});
        files.insert(files.end(), group.begin(), group.end());
    }
    return files;
}

// Result of reading all files. contents has an empty text for a missing file, and no entry for an unreadable one.
struct Collection {
    std::vector<File> files;
    std::map<QString, QString> contents;
    QStringList errors;
};

// Like toPlainText(), but keeps no-break spaces.
QString get_text(const QPlainTextEdit *edit) {
    return edit->document()->toRawText().replace(QChar::ParagraphSeparator, '\n');
}

std::optional<QString> read_config(const Session &session, const File &file, QStringList &errors) {
    static const QRegularExpression LINE_END("\r\n?|\u2029"); // QPlainTextEdit replaces them, too
    try {
        return read_text_file(session, file.path, 1 << 24).replace(LINE_END, "\n");
    } catch (const FileError &error) {
        if (error.code == QuorbOXA::ERROR_CODE_DOES_NOT_EXIST || error.code == QuorbOXA::ERROR_CODE_OPERATION_ABORTED)
            return "";
        errors += error.step == QString("decoding")
                      ? "Error: Config file " + file.name + " is not UTF-8 encoded"
                      : QString("Error while %1 %2: %3").arg(error.step, file.name, error.what());
        return {};
    }
}

bool is_empty_there(const Session &session, const QString &path) {
    try {
        return oxa::File::open(session, path).info().length == 0;
    } catch (const BoardError &) { // the file doesn't exist
        return false;
    }
}

} // namespace

std::optional<QString> get_openhab_path(const QString &name, bool is_openhab2) {
    for (const Kind &kind : KINDS) {
        if (name.endsWith(kind.suffix))
            return get_directory(kind, is_openhab2) + '/' + name;
    }
    return {};
}

bool OXATabSettingsOpenHAB::ConfigFile::is_modified() const {
    return edit && content && get_text(edit) != *content;
}

QString OXATabSettingsOpenHAB::ConfigFile::get_combo_item() const {
    return is_modified() ? file.name + " (modified)" : file.name;
}

OXATabSettingsOpenHAB::OXATabSettingsOpenHAB(const BoardContext &board, const ServiceState &services)
    : SettingsPage(board, services),
      controls_(with_name(new QWidget, "widget_controls")),
      combo_config_(with_name(new QComboBox, "combo_config")),
      button_refresh_(with_name(new QPushButton("Refresh"), "button_refresh")),
      button_new_(with_name(new QPushButton("New"), "button_new")),
      button_delete_(with_name(new QPushButton("Delete"), "button_delete")),
      label_progress_(with_name(new QLabel, "label_progress")),
      progress_(with_name(new QProgressBar, "progress")),
      edit_errors_(with_name(new QPlainTextEdit, "edit_errors")),
      stack_(with_name(new QStackedWidget, "stacked_container")),
      button_discard_(with_name(new QPushButton("Discard Changes"), "button_discard")),
      button_apply_(with_name(new QPushButton("Apply Changes"), "button_apply")) {
    combo_config_->setAccessibleName("Config File");
    label_progress_->setTextFormat(Qt::PlainText); // it shows untrusted file names
    progress_->setRange(0, 0);
    progress_->setTextVisible(false);
    edit_errors_->setReadOnly(true);
    edit_errors_->setLineWrapMode(QPlainTextEdit::NoWrap);
    edit_errors_->setUndoRedoEnabled(false);
    edit_errors_->setMinimumHeight(100);
    edit_errors_->hide();

    auto *chooser = new QHBoxLayout;
    chooser->addWidget(combo_config_, 1);
    chooser->addWidget(button_refresh_);
    chooser->addWidget(button_new_);
    chooser->addWidget(button_delete_);
    auto *splitter = new QSplitter(Qt::Vertical);
    splitter->addWidget(edit_errors_);
    splitter->addWidget(stack_);
    splitter->setStretchFactor(1, 1);
    splitter->setSizes({edit_errors_->minimumHeight(), 1000});
    auto *buttons = new QHBoxLayout;
    buttons->addWidget(button_discard_);
    buttons->addWidget(button_apply_);
    auto *controls = new QVBoxLayout(controls_);
    controls->setContentsMargins(0, 0, 0, 0);
    controls->addLayout(chooser);
    controls->addWidget(label_progress_);
    controls->addWidget(progress_);
    controls->addWidget(splitter, 1);
    controls->addLayout(buttons);
    QLabel *notice = make_service_notice("openHAB", 6, services.openhab, "label_");
    controls_->setVisible(notice->isHidden());
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(notice);
    layout->addWidget(controls_);

    connect(combo_config_, qOverload<int>(&QComboBox::currentIndexChanged), this,
            &OXATabSettingsOpenHAB::update_ui_state);
    connect(button_refresh_, &QPushButton::clicked, this, [this] { refresh_all_configs(); });
    connect(button_new_, &QPushButton::clicked, this, &OXATabSettingsOpenHAB::new_config);
    connect(button_delete_, &QPushButton::clicked, this, &OXATabSettingsOpenHAB::delete_config);
    connect(button_apply_, &QPushButton::clicked, this, &OXATabSettingsOpenHAB::apply_changes);
    connect(button_discard_, &QPushButton::clicked, this,
            [this] { selected()->edit->setPlainText(*selected()->content); });
}

void OXATabSettingsOpenHAB::tab_on_focus() {
    if (controls_->isHidden() || action_in_progress_)
        return;
    recreate_widgets({}); // discards unsaved changes
    recreate_widgets(get_fixed_files(image_is_at_least(1, 10)));
    refresh_all_configs();
}

OXATabSettingsOpenHAB::ConfigFile *OXATabSettingsOpenHAB::selected() {
    const int index = combo_config_->currentIndex();
    return index >= 0 && index < int(configs_.size()) && configs_[size_t(index)].edit ? &configs_[size_t(index)]
                                                                                      : nullptr;
}

void OXATabSettingsOpenHAB::begin(const QString &step) {
    action_in_progress_ = true;
    label_progress_->setText(step);
    update_ui_state();
}

void OXATabSettingsOpenHAB::end() {
    action_in_progress_ = false;
    update_ui_state();
}

void OXATabSettingsOpenHAB::update_ui_state() {
    const bool idle = !action_in_progress_;
    const ConfigFile *config = selected();
    if (config)
        stack_->setCurrentWidget(config->page);
    label_progress_->setVisible(!idle);
    progress_->setVisible(!idle);
    for (QWidget *widget : std::initializer_list<QWidget *>{combo_config_, button_refresh_, button_new_, stack_})
        widget->setEnabled(idle);
    button_delete_->setEnabled(idle && config && config->file.deletable);
    button_discard_->setEnabled(idle && config && config->is_modified());
    button_apply_->setEnabled(idle && config && config->is_modified());
}

void OXATabSettingsOpenHAB::log_error(const QString &text) {
    edit_errors_->show();
    edit_errors_->appendHtml("<b>" + text.toHtmlEscaped() + "</b>");
}

void OXATabSettingsOpenHAB::refresh_all_configs(const QString &select) {
    edit_errors_->hide();
    edit_errors_->clear();
    begin("Collecting config files");
    const auto show_step = in_gui_thread(this, [this](const QString &step) { label_progress_->setText(step); });
    run_job(
        this,
        [board = board.session, scripts = board.scripts, is_openhab2 = image_is_at_least(1, 10), show_step] {
            const auto list = [&] {
                try {
                    return scripts.run("openhab_configs_list");
                } catch (const std::exception &error) {
                    throw std::runtime_error(std::string("Error while collecting config files: ") + error.what());
                }
            }();
            Collection collection;
            try {
                const auto names = nlohmann::json::parse(list.toStdString());
                if (!names.is_object())
                    throw std::runtime_error("Not a dictionary");
                collection.files = arrange_files(names, is_openhab2);
            } catch (const std::exception &error) {
                throw std::runtime_error(std::string("Received invalid config file collection: ") + error.what());
            }
            for (const File &file : collection.files) {
                if (file.name.isEmpty())
                    continue;
                show_step("Downloading " + file.path);
                if (const auto content = read_config(board, file, collection.errors))
                    collection.contents[file.name] = *content;
            }
            return collection;
        },
        [this, select](const Collection &collection) {
            recreate_widgets(collection.files);
            for (ConfigFile &config : configs_) {
                if (const auto content = collection.contents.find(config.file.name);
                    content != collection.contents.end())
                    set_content(config, content->second);
            }
            for (const QString &error : collection.errors)
                log_error(error);
            if (const int index = combo_config_->findData(select); !select.isEmpty() && index >= 0)
                combo_config_->setCurrentIndex(index);
            end();
        },
        [this](const Failure &failure) {
            log_error(failure.text());
            end();
        });
}

// Files that still exist keep their editors.
void OXATabSettingsOpenHAB::recreate_widgets(const std::vector<File> &files) {
    const QVariant chosen = combo_config_->currentData();
    std::vector<ConfigFile> before = std::exchange(configs_, {});
    combo_config_->clear();
    for (const File &file : files) {
        const auto known = std::ranges::find_if(
            before, [&](const ConfigFile &config) { return config.edit && config.file.name == file.name; });
        if (known != before.end()) {
            configs_.push_back(*known);
            known->page = nullptr;
        } else if (file.name.isEmpty()) {
            configs_.push_back({file, new QWidget});
            stack_->addWidget(configs_.back().page);
        } else {
            auto *edit = new QPlainTextEdit;
            edit->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
            edit->setLineWrapMode(QPlainTextEdit::NoWrap);
            edit->setReadOnly(true); // until it was read
            configs_.push_back({file, edit, edit});
            stack_->addWidget(edit);
            connect(edit, &QPlainTextEdit::textChanged, this, [this, edit] {
                const auto config = std::ranges::find(configs_, edit, &ConfigFile::edit);
                if (config != configs_.end())
                    combo_config_->setItemText(int(config - configs_.begin()), config->get_combo_item());
                update_ui_state();
            });
        }
        if (file.name.isEmpty())
            combo_config_->insertSeparator(combo_config_->count());
        else
            combo_config_->addItem(configs_.back().get_combo_item(), file.name);
    }
    for (const ConfigFile &config : before)
        delete config.page;
    combo_config_->setCurrentIndex(std::max(0, combo_config_->findData(chosen)));
}

// Only the first download fills the editor. Later ones keep the user's changes, and update what they are compared with.
void OXATabSettingsOpenHAB::set_content(ConfigFile &config, const QString &content) {
    const bool first = !config.content;
    config.content = content;
    if (first) {
        config.edit->setReadOnly(false);
        config.edit->setPlainText(content);
    }
    combo_config_->setItemText(combo_config_->findData(config.file.name), config.get_combo_item());
}

void OXATabSettingsOpenHAB::new_config() {
    auto *dialog = new QInputDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle("New Config File");
    dialog->setLabelText("Enter name for new openHAB config file:");
    dialog->setOkButtonText("Create");
    dialog->resize(400, dialog->height());
    connect(dialog, &QInputDialog::textValueSelected, this, &OXATabSettingsOpenHAB::create_config);
    dialog->open();
}

void OXATabSettingsOpenHAB::create_config(const QString &name) {
    const QString title = "New Config File Error";
    if (name.isEmpty() || name == "." || name == ".." || name.contains('/'))
        return show_error(
            title, "A config file name cannot be empty, cannot be one dot [.], cannot be two dots [..] and cannot "
                   "contain a forward slash [/].");
    const auto path = get_openhab_path(name, image_is_at_least(1, 10));
    if (!path)
        return show_error(
            title, "A config file name has to end with .items, .sitemap, .rules, .persist, .script or .transform.");
    if (std::ranges::any_of(KINDS, [&](const Kind &kind) { return name == kind.suffix; }))
        return show_error(
            title, ".items, .sitemap, .rules, .persist, .script and .transform cannot be used as config file names.");
    begin("Creating " + *path);
    run_job(
        this,
        [session = board.session, path = *path] {
            session.retry([&] { oxa::File::create(session, path, 0644, ROOT, QuorbOXA::FILE_FLAG_EXCLUSIVE); },
                          [&] { return is_empty_there(session, path); });
        },
        [this, name] { refresh_all_configs(name); },
        [this, title, name](const Failure &failure) {
            end();
            const auto error = failure_as<BoardError>(failure);
            show_failure(board.session, title,
                         error && error->code == QuorbOXA::ERROR_CODE_ALREADY_EXISTS
                             ? "Config file " + name + " already exists."
                             : "Could not create config file " + name + ":\n\n" + failure.text());
        });
}

void OXATabSettingsOpenHAB::delete_config() {
    const File file = selected()->file;
    ask(this, "Delete Config File", "Irreversibly deleting config file " + file.name + '.', [this, file] {
        begin("Deleting " + file.path);
        run_job(
            this, [scripts = board.scripts, file] { remove_files(scripts, {file.path}); },
            [this] { refresh_all_configs(); },
            [this, file](const Failure &failure) {
                show_failure(board.session, "Delete Config File Error",
                             "Could not delete config file " + file.name + ":\n\n" + failure.text());
                refresh_all_configs();
            });
    });
}

void OXATabSettingsOpenHAB::apply_changes() {
    const File file = selected()->file;
    const QString text = get_text(selected()->edit);
    begin("Uploading " + file.path);
    run_job(
        this,
        [session = board.session, scripts = board.scripts, file, text] {
            const auto fail = [&](const QString &step, const std::exception &error) {
                throw std::runtime_error(
                    QString("Error while %1 %2: %3").arg(step, file.name, error.what()).toStdString());
            };
            try {
                write_file(session, scripts, file.path, text.toUtf8(), 0644);
                scripts.run("openhab_set_configs_ownership");
            } catch (const FileError &error) {
                fail(error.step, error);
            } catch (const std::exception &error) {
                fail("setting ownership of", error);
            }
        },
        [this, file, text] {
            for (ConfigFile &config : configs_) {
                if (config.edit && config.file.name == file.name)
                    set_content(config, text);
            }
            end();
        },
        [this](const Failure &failure) {
            end();
            show_failure(board.session, "Apply Changes Error", failure.text());
        });
}

} // namespace oxa
