#include "oxa/programs/archive/program_chooser.h"

#include <algorithm>

#include <QHBoxLayout>
#include <QProgressBar>
#include <QPushButton>
#include <QTreeWidget>

#include "core/job.h"
#include "oxa/oxa_tab.h"
#include "oxa/programs/program_texts.h"

namespace oxa {

static constexpr int IDENTIFIER = 1; // column of the identifiers

static QString language_name(const ProgramOptions &options) {
    const Language *language = language_of(options);
    return language ? language->display_name : options.text("language", "<unknown>");
}

ProgramChooser::ProgramChooser(const Session &session, QPushButton *action, const QString &error_title)
    : session_(session),
      error_title_(error_title),
      tree_(new QTreeWidget),
      busy_(new QProgressBar),
      refresh_(new QPushButton("Refresh")),
      action_(action) {
    tree_->setObjectName("tree_programs");
    tree_->setHeaderLabels({"Name", "Identifier", "Language"});
    tree_->setColumnWidth(0, 150);
    tree_->setColumnWidth(IDENTIFIER, 150);
    tree_->setRootIsDecorated(false);
    tree_->setSelectionMode(QAbstractItemView::ExtendedSelection);
    busy_->setObjectName("progress_refresh_programs");
    busy_->setRange(0, 0);
    busy_->setTextVisible(false);
    QSizePolicy keeps_place = busy_->sizePolicy();
    keeps_place.setRetainSizeWhenHidden(true);
    busy_->setSizePolicy(keeps_place);
    refresh_->setObjectName("button_refresh_programs");

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(refresh_);
    buttons->addWidget(busy_, 1);
    buttons->addWidget(action_);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);
    layout->addWidget(tree_);
    layout->addLayout(buttons);

    connect(tree_, &QTreeWidget::itemSelectionChanged, this, &ProgramChooser::update_buttons);
    connect(refresh_, &QPushButton::clicked, this, &ProgramChooser::refresh_wanted);
    connect(action_, &QPushButton::clicked, this, [this] { emit chosen(selected_identifiers()); });
    update_buttons();
}

void ProgramChooser::add_status_column() {
    tree_->setColumnWidth(2, 150);
    tree_->setHeaderLabels({"Name", "Identifier", "Language", "Status"});
}

void ProgramChooser::refresh(std::function<std::vector<ListedProgram>()> read) {
    if (refreshing_)
        return;
    tree_->clear();
    set_refreshing(true);
    run_job(
        this, std::move(read),
        [this](const std::vector<ListedProgram> &programs) {
            show_programs(programs);
            set_refreshing(false);
        },
        [this](const Failure &failure) {
            set_refreshing(false);
            show_failure(session_, error_title_, failure.text());
        });
}

void ProgramChooser::show_programs(std::vector<ListedProgram> programs) {
    std::ranges::sort(programs, came_earlier<ListedProgram>);
    QList<QTreeWidgetItem *> rows;
    for (const ListedProgram &program : programs)
        rows << new QTreeWidgetItem({program_name(program.options), program.identifier, language_name(program.options),
                                     program.is_on_board ? "Existing" : "New"});
    tree_->addTopLevelItems(rows);
    tree_->selectAll();
}

void ProgramChooser::set_refreshing(bool refreshing) {
    refreshing_ = refreshing;
    update_buttons();
    emit refreshing_changed(refreshing);
    if (!refreshing)
        tree_->setFocus();
}

void ProgramChooser::set_refreshable(bool refreshable) {
    refreshable_ = refreshable;
    update_buttons();
}

void ProgramChooser::update_buttons() {
    busy_->setVisible(refreshing_);
    refresh_->setText(refreshing_ ? "Refreshing..." : "Refresh");
    refresh_->setEnabled(refreshable_ && !refreshing_);
    action_->setEnabled(!refreshing_ && !tree_->selectedItems().isEmpty());
}

QStringList ProgramChooser::selected_identifiers() const {
    QStringList identifiers;
    for (const QTreeWidgetItem *row : tree_->selectedItems())
        identifiers << row->text(IDENTIFIER);
    return identifiers;
}

} // namespace oxa
