#include "oxa/programs/panes/files_info.h"

#include <QDateTime>
#include <QGridLayout>
#include <QInputDialog>
#include <QLineEdit>
#include <QLocale>
#include <QVBoxLayout>

#include "core/job.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"
#include "widgets/utilities.h"

namespace oxa {

namespace {

constexpr int MODE_ROLE = Qt::UserRole + 10; // permissions and file type, as in st_mode
constexpr int ALL_PERMISSIONS = 0777;

QString capitalized(QString word) {
    word[0] = word[0].toUpper();
    return word;
}

} // namespace

ProgramInfoFiles::ProgramInfoFiles(const BoardContext &board, const QString &root_directory)
    : ProgramInfoListing(board, root_directory,
                         {.name = "Files",
                          .folder = "/bin/",
                          .script = "walk",
                          .columns = {"Name", "Size", "Last Modified"},
                          .name_width = 210,
                          .order = Qt::AscendingOrder,
                          .all_kinds = "files and directories",
                          .shows_deletion = true}),
      file_icon_(load_pixmap("file-icon.png")),
      directory_icon_(load_pixmap("folder-icon.png")) {
    add_button("Upload", "button_upload_files", NOTHING, [this] { emit upload_wanted(); });
    add_button("Download", "button_download_files", SELECTION, [this] { download(); });
    add_button("Rename", "button_rename_file", ONE_ROW, [this] { ask_name(selected_rows().front()); });
    add_button("Permissions", "button_change_file_permissions", ONE_ROW,
               [this] { ask_permissions(selected_rows().front()); });
    add_button("Delete", "button_delete_files", SELECTION, [this] { delete_selected(); });
}

int ProgramInfoFiles::build_tree(const nlohmann::json &listing, QStandardItem *root) {
    int left_out = 0;
    const std::function<qint64(const nlohmann::json &, QStandardItem *)> add_children =
        [&](const nlohmann::json &directory, QStandardItem *parent) {
            qint64 total = 0;
            left_out += directory.value("x", 0);
            for (const auto &[name, entry] : directory.at("c").items()) {
                const bool is_directory = entry.contains("c");
                QStandardItem *item = make_item(QString::fromStdString(name), is_directory ? DIRECTORY : FILE);
                parent->appendRow(item);
                item->setIcon(is_directory ? directory_icon_ : file_icon_);
                item->setData(entry.at("p").get<int>(), MODE_ROLE);
                const qint64 size = is_directory ? add_children(entry, item) : entry.at("s").get<qint64>();
                parent->setChild(item->row(), 1, make_size_item(size));
                const qint64 time = entry.at("l");
                parent->setChild(
                    item->row(), 2,
                    make_number_item(QLocale::c().toString(QDateTime::fromSecsSinceEpoch(time), "yyyy-MM-dd HH:mm:ss"),
                                     time));
                total += size;
            }
            return total;
        };
    add_children(listing, root);
    return left_out;
}

QString ProgramInfoFiles::path_of(const QStandardItem *item) const {
    return item->parent() ? path_of(item->parent()) + '/' + item->text() : item->text();
}

QString ProgramInfoFiles::kind_of(const QStandardItem *item) {
    return type_of(item) == DIRECTORY ? "directory" : "file";
}

QStringList ProgramInfoFiles::available_files() const {
    return available(FILE);
}

QStringList ProgramInfoFiles::available_directories() const {
    return available(DIRECTORY);
}

QStringList ProgramInfoFiles::available(Type type) const {
    QStringList paths;
    const std::function<void(const QStandardItem *)> add_below = [&](const QStandardItem *parent) {
        for (int row = 0; row < parent->rowCount(); ++row) {
            const QStandardItem *item = parent->child(row);
            if (type_of(item) == type)
                paths += path_of(item);
            add_below(item);
        }
    };
    add_below(model_.invisibleRootItem());
    paths.sort();
    return paths;
}

void ProgramInfoFiles::ask_name(QStandardItem *item) {
    const QString kind = kind_of(item);
    auto *dialog = new QInputDialog(this);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle("Rename " + capitalized(kind));
    dialog->setLabelText("Enter new " + kind + " name:");
    dialog->setTextValue(item->text());
    dialog->findChild<QLineEdit *>()->setMinimumWidth(400); // the dialog adapts to it
    dialog->setOkButtonText("Rename");
    connect(dialog, &QInputDialog::textValueSelected, this,
            [this, index = QPersistentModelIndex(item->index())](const QString &name) {
                if (index.isValid())
                    rename(model_.itemFromIndex(index), name);
            });
    dialog->open();
}

void ProgramInfoFiles::rename(QStandardItem *item, const QString &name) {
    if (name == item->text())
        return;
    const QString kind = kind_of(item);
    const QString title = "Rename " + capitalized(kind) + " Error";
    if (name.isEmpty() || name == "." || name == ".." || name.contains('/'))
        return show_error(title, "A " + kind +
                                     " name cannot be empty, cannot be one dot [.], cannot be two dots [..] and cannot "
                                     "contain a forward slash [/].");
    const QStandardItem *parent = item->parent() ? item->parent() : model_.invisibleRootItem();
    for (int row = 0; row < parent->rowCount(); ++row) {
        if (parent->child(row)->text() == name)
            return show_error(title, "The new " + kind + " name is already in use.");
    }
    const QString old_path = folder_ + path_of(item);
    const QString new_path = old_path.chopped(item->text().size()) + name;
    run_job(
        this,
        [scripts = board_.scripts, old_path, new_path] { scripts.run("rename", {old_path, new_path}, {.user = USER}); },
        [this, index = QPersistentModelIndex(item->index()), name] {
            if (index.isValid())
                rename_item(model_.itemFromIndex(index), name);
            else
                refresh(); // the user has refreshed meanwhile, perhaps too early
        },
        [this, tell = tell_failure(title, "Could not rename " + kind)](const Failure &failure) {
            refresh(); // the program may have changed its files
            tell(failure);
        });
}

void ProgramInfoFiles::ask_permissions(QStandardItem *item) {
    const QString kind = kind_of(item);
    auto *dialog = new ProgramInfoFilesPermissions(this, "Change " + capitalized(kind) + " Permissions",
                                                   item->data(MODE_ROLE).toInt() & ALL_PERMISSIONS);
    connect(dialog, &QDialog::accepted, this, [this, dialog, index = QPersistentModelIndex(item->index())] {
        if (index.isValid())
            change_permissions(model_.itemFromIndex(index), dialog->permissions());
    });
    dialog->open();
}

void ProgramInfoFiles::change_permissions(QStandardItem *item, int permissions) {
    const int mode = item->data(MODE_ROLE).toInt();
    if (permissions == (mode & ALL_PERMISSIONS))
        return;
    const QString kind = kind_of(item);
    run_job(
        this,
        [scripts = board_.scripts, path = folder_ + path_of(item), permissions] {
            scripts.run("change_permissions", {path, QString::number(permissions)}, {.user = USER});
        },
        [this, index = QPersistentModelIndex(item->index()), mode = (mode & ~ALL_PERMISSIONS) | permissions] {
            if (index.isValid())
                model_.setData(index, mode, MODE_ROLE);
            else
                refresh();
        },
        tell_failure("Change " + capitalized(kind) + " Permissions Error",
                     "Could not change " + kind + " permissions"));
}

ProgramInfoFilesPermissions::ProgramInfoFilesPermissions(QWidget *parent, const QString &title, int permissions)
    : QDialog(parent) {
    setWindowTitle(title);
    setAttribute(Qt::WA_DeleteOnClose);
    auto *grid = new QGridLayout;
    const QStringList everybody = {"Owner", "Group", "Other"}, rights = {"Read", "Write", "Execute"};
    int bit = 0400;
    const QStringList label_names = {"label", "label_2", "label_4"};
    for (int row = 0; row < everybody.size(); ++row) {
        auto *label = new QLabel(everybody[row] + ":");
        label->setObjectName(label_names[row]);
        grid->addWidget(label, row, 0);
        for (int column = 0; column < rights.size(); ++column) {
            auto *check = new QCheckBox(rights[column]);
            check->setObjectName("check_" + everybody[row].toLower() + "_" + rights[column].toLower());
            check->setChecked(permissions & bit);
            grid->addWidget(check, row, column + 1);
            checks_.emplace_back(bit, check);
            bit >>= 1;
        }
    }
    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    const auto add_button = [&](const QString &text, auto on_click) {
        auto *button = named(new QPushButton(text));
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, on_click);
        buttons->addWidget(button);
    };
    add_button("Okay", &QDialog::accept);
    add_button("Cancel", &QDialog::reject);
    auto *layout = new QVBoxLayout(this);
    layout->addLayout(grid);
    layout->addLayout(buttons);
}

int ProgramInfoFilesPermissions::permissions() const {
    int permissions = 0;
    for (const auto &[bit, check] : checks_)
        permissions |= check->isChecked() ? bit : 0;
    return permissions;
}

} // namespace oxa
