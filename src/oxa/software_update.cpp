#include "oxa/software_update.h"

#include <algorithm>
#include <optional>

#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QTextEdit>
#include <QVBoxLayout>

#include "core/attempt.h"
#include "core/device_info.h"
#include "core/download.h"
#include "core/job.h"
#include "core/resources.h"
#include "flashing/version_lists.h"
#include "oxa/board/temporary_directory.h"
#include "widgets/readable_color.h"

namespace oxa {

namespace {

const QString VIEWER = "quorbv";
const QString INSTALLED_ERROR = "Error while getting installed versions from the OXA Quorb";

const QString START =
    "With this utility you can check and update all the Quenlo bindings and Quenlo Quorb Viewer installed in your OXA "
    "Quorb.<br/><br/>\nTo check for updates click the <b>Check for Updates</b> button below.";
const QString CHECKING = "Checking if Quenlo software needs to be updated.<br/><br/>Please wait...";
const QString UPDATING =
    "Updating OXA Quorb Quenlo software.<br/><br/>\nDepending on the number of updates available and the current load "
    "of the\nOXA Quorb it can take <b>up to 2 hours</b> for the update process to finish. If you close\nthis window "
    "before the update has finished then the current update process will\nbe cancelled.<br/><br/>\nPlease wait...";
const QString LIST_HEAD = "<b>The following updates are available:</b>";
const QString LIST_TAIL =
    "<b>Notice:</b> The update might take <b>up to 2 hours</b>.\nDuring the process it might look like being stuck on "
    "the Ruby bindings update. This is expected, please be patient!";
const QString REFUSED = "<br/><font color=\"%1\">Will not be installed: Quorb Viewer 2.4 requires at least OXA Quorb "
                        "Image 1.14</font>";

using ShowProgress = std::function<void(int percent, const QString &text)>;

[[noreturn]] void fail_with(const QString &text) {
    throw std::runtime_error(text.toStdString());
}

QString describe(const QString &header, const std::exception &error) {
    return header + ":\n" + error.what() + "\n\n";
}

// Returns the viewer first, then the bindings in the order of the script's output.
std::vector<Software> parse_installed(const nlohmann::ordered_json &json) {
    const auto &bindings = json.at("bindings");
    if (json.size() != 2 || !bindings.is_object() || bindings.empty())
        throw std::runtime_error("The answer has an unknown format");
    std::vector<Software> software{{VIEWER, QString::fromStdString(json.at("quorbv"))}};
    for (const auto &[name, version] : bindings.items())
        software.push_back({QString::fromStdString(name).trimmed(), QString::fromStdString(version)});
    for (const Software &entry : software) {
        if (!parse_version(entry.installed))
            throw std::runtime_error("A version has an unknown format");
    }
    return software;
}

// Adds the latest versions from the manufacturer's list. It has a line per product, e.g. "bindings:python:2.1.25".
void add_latest(std::vector<Software> &software, const QString &list) {
    const QStringList lines = list.trimmed().split('\n', Qt::SkipEmptyParts);
    if (lines.isEmpty())
        throw std::runtime_error("The list is empty");
    for (const QString &line : lines) {
        const QStringList fields = line.trimmed().split(':');
        const std::optional<Version> latest = parse_version(fields.last());
        if (fields.size() != 3 || !latest)
            throw std::runtime_error("The list has an unknown format");
        const QString &name = fields[1];
        const bool is_viewer = fields[0] == "tools" && name == VIEWER;
        const QString display_name = is_viewer                 ? "Quorb Viewer"
                                     : fields[0] == "bindings" ? get_bindings_name(name)
                                                               : QString();
        if (display_name.isEmpty())
            continue;
        const auto entry = std::ranges::find(software, name, &Software::name);
        if (entry == software.end())
            throw std::runtime_error("The board does not have all bindings");
        entry->latest = fields[2];
        entry->display_name = display_name;
        entry->has_update = *latest > *parse_version(entry->installed);
    }
}

struct CheckResult {
    nlohmann::ordered_json installed; // as printed by the script
    std::vector<Software> software;
};

// Throws std::runtime_error with a message for the user.
CheckResult look_for_updates(const ScriptRunner &scripts) {
    CheckResult result;
    try {
        result.installed = scripts.run_json("update_qn_software_get_installed_versions");
    } catch (const std::exception &error) {
        fail_with(describe(INSTALLED_ERROR, error));
    }
    try {
        result.software = parse_installed(result.installed);
    } catch (const std::exception &) {
        fail_with(INSTALLED_ERROR + '.');
    }
    try {
        add_latest(result.software, download_version_list("latest_versions.txt"));
    } catch (const std::exception &) {
        fail_with("Error while getting latest versions from " + QUrl(get_address("DownloadServer")).host() +
                  ". Please make sure that your internet connection is working.");
    }
    return result;
}

QString get_file_name(const Software &update) {
    return update.name == VIEWER ? "quorbv_linux_latest.deb" : "quenlo_" + update.name + "_bindings_latest.zip";
}

// Tries to download all updates. If any of them fails, throws std::runtime_error with a message for the user.
std::vector<QByteArray> download(const std::vector<Software> &updates, const ShowProgress &show_progress) {
    std::vector<QByteArray> packages;
    QString errors;
    const int total = int(updates.size());
    for (int i = 0; i < total; ++i) {
        const Software &update = updates[size_t(i)];
        const QString folder = update.name == VIEWER ? "/tools/quorbv/linux/" : "/bindings/" + update.name + '/';
        int finished = i;
        try {
            packages.push_back(urlopen(QUrl(get_address("DownloadServer") + folder + get_file_name(update)),
                                       std::chrono::seconds(10)));
        } catch (const std::exception &error) {
            errors += describe("Error while downloading " + update.display_name + " update", error);
            ++finished;
        }
        show_progress(finished * 100 / total / 2, "Downloaded " + update.display_name);
    }
    if (!errors.isEmpty())
        fail_with(errors);
    return packages;
}

// Throws like download().
void store_in(const QString &directory, const Session &session, const std::vector<Software> &updates,
              const std::vector<QByteArray> &packages, const ShowProgress &show_progress) {
    QString errors;
    std::vector<File> files;
    for (const Software &update : updates) {
        try {
            files.push_back(File::create(session, directory + '/' + get_file_name(update), 0755));
        } catch (const std::exception &error) {
            errors += describe("Error opening update file " + update.display_name, error);
        }
    }
    if (!errors.isEmpty())
        fail_with(errors);

    const int total = int(updates.size());
    for (int i = 0; i < total; ++i) {
        const QString &name = updates[size_t(i)].display_name;
        const QByteArray &package = packages[size_t(i)];
        try {
            files[size_t(i)].write(package);
            files[size_t(i)].check_length(package.size());
        } catch (const std::exception &error) {
            errors += describe("Error while writing " + name + " update", error);
        }
        show_progress(50 + (i + 1) * 100 / total / 6, "Stored " + name);
    }
    if (!errors.isEmpty())
        fail_with(errors);
}

// Installs the updates one after another. Returns the error messages, or an empty text.
QString install_from(const QString &directory, const ScriptRunner &scripts, const std::vector<Software> &updates,
                     const ShowProgress &show_progress) {
    QString errors;
    // Runs the script on its own thread, so that stopping the job doesn't kill it in the middle of an installation.
    const auto run = [&](const QString &script, const QStringList &arguments, const QString &error_header) {
        check_job();
        bool is_done = false;
        start_thread("installation", [&] {
            try {
                scripts.run(script, arguments, {.join_errors = true});
                is_done = true;
            } catch (const std::exception &error) {
                errors += error_header + error.what() + "\n\n";
            }
        }).join();
        return is_done;
    };
    const int total = int(updates.size());
    show_progress(75, "");
    for (int i = 0; i < total; ++i) {
        const Software &update = updates[size_t(i)];
        const bool is_installed =
            run("update_qn_software_install", {update.name, directory, directory + '/' + get_file_name(update)},
                "Error while installing " + update.display_name + ":\n");
        show_progress(75 + (i + 1) * 25 / total, is_installed ? "Installed " + update.display_name : "");
        if (is_installed && update.name != VIEWER)
            run("update_qn_software_copy_bindings", {directory + "/bindings", update.name}, "");
    }
    return errors;
}

} // namespace

OXAUpdateQuenloSoftwareDialog::OXAUpdateQuenloSoftwareDialog(QWidget *parent, const BoardContext &board)
    : QDialog(parent),
      board_(board),
      text_(new QTextEdit),
      progress_text_(new QLabel),
      bar_(new QProgressBar),
      button_close_(new QPushButton("Cancel")),
      button_next_(new QPushButton) {
    setAttribute(Qt::WA_DeleteOnClose);
    setWindowTitle("Update Quenlo Software");
    resize(600, 420);
    text_->setObjectName("tedit_main");
    text_->setReadOnly(true);
    progress_text_->setObjectName("label_pbar");
    progress_text_->setTextFormat(Qt::PlainText);
    progress_text_->setAlignment(Qt::AlignCenter);
    bar_->setObjectName("pbar");
    button_close_->setObjectName("pbutton_n");
    button_close_->setAutoDefault(false);
    button_next_->setObjectName("pbutton_p");
    button_next_->setDefault(true);

    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    buttons->addWidget(button_close_);
    buttons->addWidget(button_next_);
    auto *layout = new QVBoxLayout(this);
    layout->addWidget(text_);
    layout->addWidget(progress_text_);
    layout->addWidget(bar_);
    layout->addLayout(buttons);
    enter(STATE_INIT, START);
    connect(button_close_, &QPushButton::clicked, this, &QDialog::close);
    connect(button_next_, &QPushButton::clicked, this,
            [this] { state_ == STATE_UPDATES_AVAILABLE ? update() : check(); });
}

OXAUpdateQuenloSoftwareDialog::~OXAUpdateQuenloSoftwareDialog() {
    job_.request_stop();
}

void OXAUpdateQuenloSoftwareDialog::enter(State state, const QString &html) {
    state_ = state;
    const bool is_busy = state == STATE_CHECKING_FOR_UPDATES || state == STATE_UPDATE_IN_PROGRESS;
    button_next_->setText(state == STATE_CHECKING_FOR_UPDATES ? "Checking for Updates..."
                          : state == STATE_UPDATES_AVAILABLE  ? "Update"
                          : state == STATE_UPDATE_IN_PROGRESS ? "Updating..."
                                                              : "Check for Updates");
    button_next_->setEnabled(!is_busy);
    button_close_->setEnabled(!is_busy);
    bar_->setRange(0, 0);
    bar_->setVisible(is_busy);
    progress_text_->clear();
    progress_text_->setVisible(state == STATE_UPDATE_IN_PROGRESS);
    text_->setHtml(html);
}

void OXAUpdateQuenloSoftwareDialog::fail(const QString &errors) {
    enter(STATE_INIT, errors.toHtmlEscaped().replace('\n', "<br/>"));
}

void OXAUpdateQuenloSoftwareDialog::show_progress(int percent, const QString &text) {
    bar_->setValue(percent);
    if (!text.isEmpty())
        progress_text_->setText(text);
}

void OXAUpdateQuenloSoftwareDialog::check() {
    enter(STATE_CHECKING_FOR_UPDATES, CHECKING);
    job_ = run_job(
        this, [scripts = board_.scripts] { return look_for_updates(scripts); },
        [this](const CheckResult &result) {
            emit installed_versions_read(result.installed);
            show_updates(result.software);
        },
        [this](const Failure &failure) { fail(failure.text()); });
}

void OXAUpdateQuenloSoftwareDialog::show_updates(const std::vector<Software> &software) {
    if (std::ranges::any_of(software, [](const Software &entry) { return entry.latest.isEmpty(); }))
        return fail(INSTALLED_ERROR + '.');
    updates_.clear();
    std::ranges::copy_if(software, std::back_inserter(updates_), &Software::has_update);
    if (updates_.empty())
        return enter(STATE_NO_UPDATES_AVAILABLE, "There are no updates available for the OXA Quorb.");

    std::vector<Software> sorted = updates_;
    std::ranges::sort(sorted, {}, [](const Software &update) { return std::pair(update.name != VIEWER, update.name); });
    const bool refuses_viewer = board_.image_version.number < std::pair(1, 14);
    QString items;
    for (const Software &update : sorted) {
        const QString text =
            QString("%1 [%2 --> %3]").arg(update.display_name, update.installed, update.latest).toHtmlEscaped();
        items += "<li style=\"margin-bottom: 5px\">" + text +
                 (update.name == VIEWER && refuses_viewer ? REFUSED.arg(readable_name("red")) : QString()) + "</li>";
    }
    if (refuses_viewer)
        std::erase_if(updates_, [](const Software &update) { return update.name == VIEWER; });
    enter(STATE_UPDATES_AVAILABLE, LIST_HEAD + "<ul>" + items + "</ul>" + LIST_TAIL);
}

void OXAUpdateQuenloSoftwareDialog::update() {
    if (updates_.empty())
        return enter(STATE_UPDATE_DONE, "Update successful!");
    enter(STATE_UPDATE_IN_PROGRESS, UPDATING);
    bar_->setRange(0, 100);
    bar_->setValue(0);
    const auto progress =
        in_gui_thread(this, [this](int percent, const QString &text) { show_progress(percent, text); });
    job_ = run_job(
        this, [updates = updates_, progress] { return download(updates, progress); },
        [this](const std::vector<QByteArray> &packages) { install(packages); },
        [this](const Failure &failure) { fail(failure.text()); });
}

void OXAUpdateQuenloSoftwareDialog::install(const std::vector<QByteArray> &packages) {
    bar_->setValue(50);
    const auto progress =
        in_gui_thread(this, [this](int percent, const QString &text) { show_progress(percent, text); });
    job_ = run_job(
        this,
        [session = board_.session, scripts = board_.scripts, updates = updates_, packages, progress] {
            const QString error = "Error while updating:\n";
            const TemporaryDirectory temporary =
                attempt(error, [&] { return TemporaryDirectory(session, scripts, ROOT); });
            const QString directory = attempt(error, [&] {
                return scripts.run("update_qn_software_mkdtemp", {}, {.environment = temporary.environment()})
                    .trimmed();
            });
            store_in(directory, session, updates, packages, progress);
            return install_from(directory, scripts, updates, progress);
        },
        [this](const QString &errors) {
            errors.isEmpty() ? enter(STATE_UPDATE_DONE, "Update successful!") : fail(errors);
        },
        [this](const Failure &failure) { fail(failure.text()); });
}

} // namespace oxa
