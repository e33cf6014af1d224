#include "oxa/programs/wizard/files_page.h"

#include <filesystem>

#include <QDir>
#include <QFileInfo>
#include <QPointer>

#include "core/resources.h"
#include "oxa/programs/busy_dialog.h"
#include "oxa/programs/page_form.h"
#include "plugin_system/messages.h"
#include "widgets/utilities.h"

Q_DECLARE_METATYPE(std::vector<oxa::Upload>)

namespace oxa {

constexpr int UPLOADS_ROLE = Qt::UserRole;

namespace {

struct Content {
    std::vector<Upload> uploads;
    int left_out = 0; // files whose names aren't valid text, so that no QString can refer to them
};

QString to_text(const std::filesystem::path &path) {
#ifdef Q_OS_WIN
    return QString::fromStdWString(path.native());
#else
    return QFile::decodeName(path.c_str());
#endif
}

// Returns all regular files and symlinks to them. Symlinks to directories could form cycles, and pipes have no end.
Content collect_content(const QString &directory) {
    using std::filesystem::directory_options;
    Content content;
    const QDir base(directory);
    for (const auto &entry : std::filesystem::recursive_directory_iterator(directory.toStdU16String(),
                                                                           directory_options::skip_permission_denied)) {
        check_job();
        std::error_code not_there;
        if (!entry.is_regular_file(not_there))
            continue;
        const QString file = to_text(entry.path());
        if (QFileInfo::exists(file))
            content.uploads.push_back({QDir::toNativeSeparators(file), base.relativeFilePath(file)});
        else
            content.left_out++;
    }
    return content;
}

} // namespace

ProgramPageFiles::ProgramPageFiles(const QString &title_prefix, const QString &last_directory)
    : files_(new QListWidget), last_directory_(last_directory.isEmpty() ? QDir::homePath() : last_directory) {
    setTitle(title_prefix + "Files");
    files_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    std::vector<QWidget *> buttons;
    const auto add_button = [&](const QString &text, const QString &name, auto clicked) {
        auto *button = new QPushButton(text);
        button->setObjectName(name);
        connect(button, &QPushButton::clicked, this, clicked);
        buttons.push_back(button);
        return button;
    };
    add_button("Add Files", "button_add_files", &ProgramPageFiles::add_files);
    add_button("Add Directory", "button_add_directory", &ProgramPageFiles::add_directory);
    QPushButton *remove = add_button("Remove", "button_remove_selected_files", [this] {
        files_->setFocus(); // otherwise "Back" or "Next" would get the focus, and the next key press
        qDeleteAll(files_->selectedItems());
        emit completeChanged();
    });
    remove->setEnabled(false);
    connect(files_, &QListWidget::itemSelectionChanged, remove,
            [this, remove] { remove->setEnabled(!files_->selectedItems().isEmpty()); });

    PageForm form(this);
    form.add("Files:", "label", files_, "list_files");
    form.add_help("This list of files will be uploaded to the OXA Quorb.", "label_files_help");
    form.add_field(side_by_side(buttons), "");
}

void ProgramPageFiles::initializePage() {
    set_formatted_sub_title("Specify the files to be uploaded for the {language} program [{name}].");
    files_->clear();
}

bool ProgramPageFiles::isComplete() const {
    return !edited() || files_->count() > 0;
}

bool ProgramPageFiles::has_item(const QString &text) const {
#ifdef Q_OS_WIN
    return !files_->findItems(text, Qt::MatchFixedString).isEmpty();
#else
    return !files_->findItems(text, Qt::MatchFixedString | Qt::MatchCaseSensitive).isEmpty();
#endif
}

void ProgramPageFiles::add_item(const QString &text, const QString &icon, const std::vector<Upload> &uploads) {
    auto *item = new QListWidgetItem(load_pixmap(icon), text, files_);
    item->setData(UPLOADS_ROLE, QVariant::fromValue(uploads));
    emit completeChanged();
}

void ProgramPageFiles::add_files() {
    const QPointer<ProgramPageFiles> alive(this);
    const QStringList files = get_open_file_names(window(), "Add Files", last_directory_);
    if (!alive || files.isEmpty())
        return;
    last_directory_ = QFileInfo(files.first()).path();
    for (const QString &file : files) {
        if (!has_item(file))
            add_item(file, "file-icon.png", {{file, QFileInfo(file).fileName()}});
    }
}

void ProgramPageFiles::add_directory() {
    const QPointer<ProgramPageFiles> alive(this);
    const QString directory = get_existing_directory(window(), "Add Directory", last_directory_);
    if (!alive || directory.isEmpty())
        return;
    last_directory_ = directory;
    const QString text = QDir::toNativeSeparators(QDir(directory).filePath("*"));
    if (has_item(text))
        return;

    run_behind_dialog(
        window(), "New Program", "Collecting content of " + directory,
        [directory] { return collect_content(directory); },
        [this, text](const Content &content) {
            add_item(text, "folder-icon.png", content.uploads);
            if (content.left_out > 0)
                show_information(
                    "Add Directory",
                    QString("Files omitted because their names are not UTF-8 encoded: %1").arg(content.left_out),
                    window());
        },
        tell_failure("Add Directory Error", "Could not collect content of " + directory, window()), Ignore());
}

QStringList ProgramPageFiles::get_items() const {
    QStringList items;
    for (int i = 0; i < files_->count(); ++i)
        items += files_->item(i)->text();
    return items;
}

std::vector<Upload> ProgramPageFiles::get_uploads() const {
    std::vector<Upload> all;
    for (int i = 0; i < files_->count(); ++i) {
        const auto uploads = files_->item(i)->data(UPLOADS_ROLE).value<std::vector<Upload>>();
        all.insert(all.end(), uploads.begin(), uploads.end());
    }
    return all;
}

QStringList ProgramPageFiles::get_directories() const {
    QStringList directories;
    for (const Upload &upload : get_uploads()) {
        if (upload.target.contains('/'))
            directories += upload.target.section('/', 0, -2);
    }
    directories.removeDuplicates();
    directories.sort();
    return directories;
}

} // namespace oxa
