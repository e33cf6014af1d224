#include "oxa/programs/panes/listing_info.h"

#include <ranges>
#include <set>

#include <QHBoxLayout>
#include <QHeaderView>
#include <QVBoxLayout>

#include "core/resources.h"
#include "oxa/board/file_changes.h"
#include "oxa/programs/busy_dialog.h"
#include "oxa/programs/program_texts.h"
#include "plugin_system/messages.h"
#include "widgets/utilities.h"

namespace oxa {

namespace {

constexpr int SORT_ROLE = Qt::UserRole, TYPE_ROLE = SORT_ROLE + 1;

QString count(int number, const QString &one, const QString &several) {
    return number == 1 ? "1 " + one : QString("%1 %2").arg(number).arg(several);
}

} // namespace

ProgramInfoListing::ProgramInfoListing(const BoardContext &board, const QString &root_directory, const Kind &kind)
    : board_(board),
      folder_(root_directory + kind.folder),
      kind_(kind),
      tree_(new QTreeView),
      left_out_(new QLabel),
      error_(new QLabel),
      buttons_row_(new QHBoxLayout),
      last_directory_(get_home_path()) {
    model_.setHorizontalHeaderLabels(kind.columns);
    model_.setSortRole(SORT_ROLE);
    tree_->setObjectName("tree_" + kind.name.toLower());
    tree_->setMinimumHeight(300);
    tree_->setModel(&model_);
    tree_->setEditTriggers(QAbstractItemView::NoEditTriggers);
    tree_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    tree_->setSortingEnabled(true);
    tree_->setColumnWidth(0, kind.name_width);
    tree_->setColumnWidth(1, std::max(85, fontMetrics().horizontalAdvance("1023 Bytes") + 20));
    for (const auto &[label, name] : {std::pair(left_out_, "label_left_out"), std::pair(error_, "label_error")}) {
        label->setObjectName(name);
        label->setWordWrap(true);
        label->hide();
    }

    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(tree_);
    layout->addWidget(left_out_);
    layout->addWidget(error_);
    layout->addLayout(buttons_row_);

    connect(tree_->selectionModel(), &QItemSelectionModel::selectionChanged, this, &ProgramInfoListing::update_buttons);
    open_by_double_click(tree_);
    connect(tree_, &QTreeView::activated, this, [this](const QModelIndex &index) {
        QStandardItem *item = model_.itemFromIndex(index.siblingAtColumn(0));
        if (!blocked_ && type_of(item) == FILE)
            open(item);
    });
}

void ProgramInfoListing::add_button(const QString &text, const QString &name, Needs needs,
                                    std::function<void()> on_click) {
    auto *button = new QPushButton(text);
    button->setObjectName(name);
    connect(button, &QPushButton::clicked, this, std::move(on_click));
    buttons_row_->addWidget(button);
    buttons_.emplace_back(button, needs);
    update_buttons();
}

void ProgramInfoListing::set_blocked(bool blocked) {
    blocked_ = blocked;
    update_buttons();
}

void ProgramInfoListing::update_buttons() {
    const std::vector<QStandardItem *> selected = selected_rows();
    for (const auto &[button, needs] : buttons_) {
        const bool fits = needs == NOTHING || (needs == SELECTION ? !selected.empty() : selected.size() == 1);
        button->setEnabled(!blocked_ && fits && (needs != ONE_FILE || type_of(selected.front()) == FILE));
    }
}

void ProgramInfoListing::refresh() {
    refresh_again_ = refreshing_; // the pending answer may be stale
    if (refreshing_)
        return;
    refreshing_ = true;
    emit refreshing_changed();
    model_.sort(0); // speeds up the removal: each item searches for itself, starting at its original row
    model_.removeRows(0, model_.rowCount());
    left_out_->hide();
    run_job(
        this,
        [scripts = board_.scripts, script = kind_.script, folder = folder_] {
            return scripts.run_packed(script, {folder});
        },
        [this](const nlohmann::json &listing) { show_listing(listing); },
        [this](const Failure &failure) { refreshed(failure.text()); });
}

void ProgramInfoListing::show_listing(const nlohmann::json &listing) {
    try {
        // Builds the tree outside of the model, so that the view isn't updated for each row.
        QStandardItem root;
        const int left_out = build_tree(listing, &root);
        left_out_->setText("Omitted here and in downloads because their names are not UTF-8 encoded: " +
                           count(left_out, "file or directory", "files or directories") + '.');
        left_out_->setVisible(left_out > 0);
        std::vector<QList<QStandardItem *>> rows; // in reverse order, since taking the first row would move all others
        while (root.rowCount() > 0)
            rows.push_back(root.takeRow(root.rowCount() - 1));
        for (const auto &row : rows | std::views::reverse)
            model_.appendRow(row);
    } catch (const nlohmann::json::exception &) {
        return refreshed("Received invalid data");
    }
    tree_->sortByColumn(0, kind_.order);
    for (const QStandardItem *row : model_.findItems(kind_.open_row))
        tree_->expand(row->index());
    refreshed({});
}

void ProgramInfoListing::refreshed(const QString &error) {
    error_->setText("<b>Error:</b> " + error.toHtmlEscaped());
    error_->setVisible(!error.isEmpty());
    refreshing_ = false;
    if (refresh_again_)
        return refresh();
    emit refreshing_changed();
}

QStandardItem *ProgramInfoListing::make_item(const QString &name, Type type) {
    auto *item = new QStandardItem(name);
    item->setData(name, SORT_ROLE);
    item->setData(type, TYPE_ROLE);
    return item;
}

ProgramInfoListing::Type ProgramInfoListing::type_of(const QStandardItem *item) {
    return Type(item->data(TYPE_ROLE).toInt());
}

QStandardItem *ProgramInfoListing::make_number_item(const QString &text, qint64 number) {
    auto *item = new QStandardItem(text);
    item->setData(number, SORT_ROLE);
    return item;
}

QStandardItem *ProgramInfoListing::make_size_item(qint64 bytes) {
    return make_number_item(get_file_display_size(bytes), bytes);
}

void ProgramInfoListing::rename_item(QStandardItem *item, const QString &name) {
    item->setText(name);
    item->setData(name, SORT_ROLE);
    if (tree_->header()->sortIndicatorSection() == 0)
        tree_->sortByColumn(0, tree_->header()->sortIndicatorOrder());
}

std::vector<QStandardItem *> ProgramInfoListing::selected_rows() const {
    std::vector<QStandardItem *> rows;
    for (const QModelIndex &index : tree_->selectionModel()->selectedRows())
        rows.push_back(model_.itemFromIndex(index));
    return rows;
}

QStringList ProgramInfoListing::paths_below(const QStandardItem *item) const {
    if (type_of(item) == FILE)
        return {path_of(item)};
    QStringList paths;
    for (int row = 0; row < item->rowCount(); ++row)
        paths += paths_below(item->child(row));
    return paths;
}

std::vector<QStandardItem *> ProgramInfoListing::topmost_selected_rows() const {
    std::vector<QStandardItem *> rows = selected_rows();
    const std::set<const QStandardItem *> selected(rows.begin(), rows.end());
    std::erase_if(rows, [&](const QStandardItem *item) {
        while ((item = item->parent())) {
            if (selected.contains(item))
                return true;
        }
        return false;
    });
    return rows;
}

void ProgramInfoListing::download() {
    std::vector<Download> files;
    for (const QStandardItem *item : topmost_selected_rows()) {
        for (const QString &path : paths_below(item))
            files.push_back({path, path});
    }
    if (files.empty())
        return;
    const QPointer<ProgramInfoListing> self = this;
    const QString directory = get_existing_directory(window(), "Download " + kind_.name, last_directory_);
    if (!self || directory.isEmpty())
        return;
    last_directory_ = directory;
    emit download_wanted(directory, files);
}

void ProgramInfoListing::delete_selected() {
    ask(this, "Delete " + kind_.name, "Irreversibly deleting selected " + kind_.all_kinds + ".", [this] {
        QStringList files, directories;
        for (const QStandardItem *item : topmost_selected_rows()) {
            if (type_of(item) == DIRECTORY)
                directories += folder_ + path_of(item);
            else {
                for (const QString &path : paths_below(item))
                    files += folder_ + path;
            }
        }
        if (!files.isEmpty() || !directories.isEmpty())
            delete_files(files, directories);
    });
}

void ProgramInfoListing::delete_files(const QStringList &files, const QStringList &directories) {
    const auto remove = [scripts = board_.scripts, files, directories] {
        remove_files(scripts, files, directories, USER);
    };
    const auto on_done = [this] { refresh(); };
    const auto on_error =
        [this, tell = tell_failure("Delete " + kind_.name + " Error",
                                   "Could not delete selected " + QString(kind_.all_kinds).replace(" and ", "/"))](
            const Failure &failure) {
            refresh();
            tell(failure);
        };
    if (!kind_.shows_deletion) {
        run_job(this, remove, on_done, on_error);
        return;
    }
    QStringList parts;
    if (!files.isEmpty())
        parts += count(files.size(), "file", "files");
    if (!directories.isEmpty())
        parts += count(directories.size(), "directory", "directories");
    run_behind_dialog(this, "Delete " + kind_.name, "Deleting " + parts.join(" and "), remove, on_done, on_error,
                      [this] {
                          refresh();
                          show_information("Delete " + kind_.name, "Delete operation was aborted.");
                      });
}

} // namespace oxa
