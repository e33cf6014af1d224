#include "oxa/programs/program.h"

#include <algorithm>

#include <QSplitter>
#include <QVBoxLayout>

#include "core/job.h"
#include "oxa/programs/panes/main_info.h"
#include "oxa/programs/program_texts.h"
#include "oxa/programs/version_probes.h"
#include "oxa/programs/wizard/wizards.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"

namespace oxa {

static const QString HELP = "Click the \"New\" button to create a new program.";

OXATabProgram::OXATabProgram(const BoardContext &board)
    : OXATab(board),
      tree_(new QTreeWidget),
      progress_(new QProgressBar),
      refresh_(named(new QPushButton("Refresh"), "Refresh")),
      new_(named(new QPushButton("New"), "New")),
      delete_(named(new QPushButton("Delete"), "Delete")),
      stack_(new QStackedWidget),
      help_(new QLabel(HELP)) {
    tree_->setObjectName("tree_programs");
    tree_->setHeaderLabels({"Name", "Status"});
    tree_->setColumnWidth(0, 150);
    tree_->setColumnWidth(1, 50);
    tree_->setRootIsDecorated(false);
    progress_->setObjectName("progress_refresh");
    progress_->setRange(0, 0);
    progress_->setTextVisible(false);
    stack_->setObjectName("stacked_container");
    help_->setObjectName("widget_help");
    help_->setTextFormat(Qt::PlainText);
    help_->setAlignment(Qt::AlignCenter);
    help_->setWordWrap(true);
    stack_->addWidget(help_);

    auto *list = new QWidget;
    auto *list_layout = new QVBoxLayout(list);
    list_layout->setContentsMargins(0, 0, 0, 0);
    for (QWidget *widget : std::initializer_list<QWidget *>{tree_, progress_, refresh_, new_, delete_})
        list_layout->addWidget(widget);
    auto *splitter = new QSplitter;
    splitter->setObjectName("splitter");
    splitter->addWidget(list);
    splitter->addWidget(stack_);
    splitter->setChildrenCollapsible(false);
    splitter->setSizes({175, 400});
    (new QVBoxLayout(this))->addWidget(splitter);

    connect(tree_, &QTreeWidget::itemSelectionChanged, this, &OXATabProgram::update_ui_state);
    connect(refresh_, &QPushButton::clicked, this, &OXATabProgram::refresh_program_tree);
    connect(new_, &QPushButton::clicked, this, &OXATabProgram::show_new_program_wizard);
    connect(delete_, &QPushButton::clicked, this, &OXATabProgram::purge_selected_program);
    update_ui_state();
}

void OXATabProgram::tab_on_focus() {
    if (std::exchange(seen_before_, true))
        return;
    refresh_program_tree();
    probe_versions(board.scripts, &versions_);
}

void OXATabProgram::refresh_program_tree() {
    refreshing_ = true;
    tree_->clear();
    while (stack_->count() > 1)
        delete stack_->widget(1);
    help_->setText(HELP);
    update_ui_state();

    const auto finish = [this] {
        refreshing_ = false;
        update_ui_state();
    };
    run_job(
        this,
        [session = board.session] {
            std::vector<KnownProgram> programs;
            for (const Program &program : Program::all(session))
                programs.push_back({program, program.info()});
            std::ranges::sort(programs, came_earlier<ProgramInfo>, &KnownProgram::info);
            return programs;
        },
        [this, finish](const std::vector<KnownProgram> &programs) {
            for (const KnownProgram &program : programs)
                add_program(program);
            finish();
        },
        [this, finish](const Failure &failure) {
            help_->setText("Could not read the programs of the board:\n\n" + failure.text());
            finish();
        });
}

void OXATabProgram::add_program(const KnownProgram &program) {
    auto *pane = new ProgramInfoMain(board, versions_, program);
    stack_->addWidget(pane);
    tree_->addTopLevelItem(new QTreeWidgetItem);
    connect(pane, &ProgramInfoMain::changed, this, [this, pane] { show_program(pane); });
    show_program(pane);
}

ProgramInfoMain *OXATabProgram::pane(int row) const {
    return static_cast<ProgramInfoMain *>(stack_->widget(row + 1));
}

void OXATabProgram::show_program(ProgramInfoMain *pane) {
    QTreeWidgetItem *item = tree_->topLevelItem(stack_->indexOf(pane) - 1);
    item->setText(0, pane->program().name());
    item->setText(1, pane->short_status());
}

void OXATabProgram::update_ui_state() {
    const bool free = !refreshing_ && !deleting_;
    progress_->setVisible(refreshing_);
    refresh_->setText(refreshing_ ? "Refreshing..." : "Refresh");
    refresh_->setEnabled(free);
    new_->setEnabled(free);
    if (free && tree_->selectedItems().isEmpty() && tree_->topLevelItemCount() > 0)
        return tree_->setCurrentItem(tree_->topLevelItem(0)); // which comes here again
    const auto selected = tree_->selectedItems();
    delete_->setEnabled(free && !selected.isEmpty());
    stack_->setCurrentIndex(selected.isEmpty() ? 0 : tree_->indexOfTopLevelItem(selected.front()) + 1);
}

void OXATabProgram::show_new_program_wizard() {
    QStringList identifiers;
    for (int row = 0; row < tree_->topLevelItemCount(); ++row)
        identifiers += pane(row)->program().info.identifier;
    auto *wizard = new ProgramWizardNew(this, {board, versions_, identifiers});
    wizard->setAttribute(Qt::WA_DeleteOnClose);
    connect(wizard, &QDialog::finished, this, [this, wizard] {
        if (const auto program = wizard->uploaded_program()) {
            add_program(*program);
            tree_->setCurrentItem(tree_->topLevelItem(tree_->topLevelItemCount() - 1));
        }
    });
    wizard->open();
}

void OXATabProgram::purge_selected_program() {
    const auto selected = tree_->selectedItems();
    if (selected.isEmpty())
        return;
    const QPointer<ProgramInfoMain> pane = this->pane(tree_->indexOfTopLevelItem(selected.front()));
    const QString name = pane->program().name();
    const auto finish = [this] {
        deleting_ = false;
        update_ui_state();
    };
    ask(this, "Delete Program",
        QString("Deleting program [%1] is irreversible. All files of this program will be deleted.").arg(name),
        [=, this] {
            if (!pane)
                return;
            deleting_ = true;
            update_ui_state();
            run_job(
                this, [program = pane->program().program] { program.purge(); },
                [=, this] {
                    delete tree_->topLevelItem(stack_->indexOf(pane) - 1);
                    delete pane;
                    tree_->setCurrentItem(tree_->topLevelItem(0));
                    finish();
                },
                [finish,
                 tell = tell_failure("Delete Program Error", QString("Could not delete program [%1]").arg(name))](
                    const Failure &failure) {
                    finish();
                    tell(failure);
                });
        });
}

} // namespace oxa
