#include "oxa/programs/program.h"

#include <algorithm>

#include <QSplitter>
#include <QVBoxLayout>

#include "core/job.h"
#include "oxa/programs/panes/main_info.h"
#include "oxa/programs/program_texts.h"
#include "oxa/programs/wizard/wizards.h"
#include "plugin_system/messages.h"
#include "widgets/controls.h"

namespace oxa {

// Creates the pane of a program when it is first shown, since a board may have a thousand programs.
class ProgramPlace final : public QWidget {
public:
    ProgramPlace(const BoardContext &board, ExecutableVersions &versions, const KnownProgram &program)
        : program(program), board_(board), versions_(versions) {}
    ~ProgramPlace() override { delete pane_; } // before program, which it refers to

    WatchedProgram program;

private:
    void showEvent(QShowEvent *event) override {
        QWidget::showEvent(event);
        if (pane_)
            return;
        pane_ = new ProgramInfoMain(board_, versions_, program);
        auto *layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->addWidget(pane_);
        pane_->show();
    }

    const BoardContext &board_;
    ExecutableVersions &versions_;
    ProgramInfoMain *pane_ = nullptr;
};

static void purge(const Program &program) {
    try {
        program.purge();
    } catch (const BoardError &error) {
        if (error.code != QuorbOXA::ERROR_CODE_PROGRAM_IS_PURGED)
            throw;
    }
}

static const QString HELP = "Click the \"New\" button to create a new program.";

OXATabProgram::OXATabProgram(const BoardContext &board)
    : OXATab(board),
      tree_(new QTreeWidget),
      progress_(new QProgressBar),
      refresh_(named(new QPushButton("Refresh"))),
      new_(named(new QPushButton("New"))),
      delete_(named(new QPushButton("Delete"))),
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
    connect(refresh_, &QPushButton::clicked, this, [this] { refresh_program_tree(); });
    connect(new_, &QPushButton::clicked, this, &OXATabProgram::show_new_program_wizard);
    connect(delete_, &QPushButton::clicked, this, &OXATabProgram::purge_selected_program);
    update_ui_state();
}

void OXATabProgram::tab_on_focus() {
    if (std::exchange(seen_before_, true))
        return read_status(); // reports may have been missed while the connection was lost
    refresh_program_tree();
}

void OXATabProgram::read_status() {
    std::vector<QPointer<WatchedProgram>> programs;
    for (int row = 0; row < tree_->topLevelItemCount(); ++row)
        programs.emplace_back(&place(row)->program);
    status_job_.request_stop();
    status_job_ = WatchedProgram::read_status(this, programs);
}

void OXATabProgram::refresh_program_tree(const QString &selected) {
    refreshing_ = true;
    status_job_.request_stop();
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
            for (const Program &program : Program::all(session)) {
                try {
                    programs.push_back({program, program.info()});
                } catch (const BoardError &) { // deleted meanwhile
                }
            }
            std::ranges::sort(programs, came_earlier<ProgramInfo>, &KnownProgram::info);
            return programs;
        },
        [this, selected, finish](const std::vector<KnownProgram> &programs) {
            for (const KnownProgram &program : programs) {
                add_program(program);
                if (program.info.identifier == selected)
                    tree_->setCurrentItem(tree_->topLevelItem(tree_->topLevelItemCount() - 1));
            }
            read_status();
            finish();
        },
        [this, finish](const Failure &failure) {
            help_->setText("Could not read the programs of the board:\n\n" + failure.text());
            finish();
        });
}

ProgramPlace *OXATabProgram::add_program(const KnownProgram &program) {
    auto *place = new ProgramPlace(board, versions_, program);
    stack_->addWidget(place);
    tree_->addTopLevelItem(new QTreeWidgetItem);
    connect(&place->program, &WatchedProgram::changed, this, [this, place] { show_program(place); });
    show_program(place);
    return place;
}

ProgramPlace *OXATabProgram::place(int row) const {
    return static_cast<ProgramPlace *>(stack_->widget(row + 1));
}

ProgramPlace *OXATabProgram::selected_place() const {
    const auto selected = tree_->selectedItems();
    return selected.isEmpty() ? nullptr : place(tree_->indexOfTopLevelItem(selected.front()));
}

void OXATabProgram::show_program(ProgramPlace *place) {
    const WatchedProgram &program = place->program;
    QTreeWidgetItem *item = tree_->topLevelItem(stack_->indexOf(place) - 1);
    item->setText(0, program.known().name());
    item->setText(1, program.status() ? get_program_short_status(program.known().info.options, *program.status()) : "");
}

void OXATabProgram::update_ui_state() {
    const bool free = !refreshing_ && !deleting_;
    progress_->setVisible(refreshing_);
    refresh_->setText(refreshing_ ? "Refreshing..." : "Refresh");
    refresh_->setEnabled(free);
    new_->setEnabled(free);
    if (free && tree_->selectedItems().isEmpty() && tree_->topLevelItemCount() > 0)
        return tree_->setCurrentItem(tree_->topLevelItem(0)); // calls this function again
    const auto selected = tree_->selectedItems();
    delete_->setEnabled(free && !selected.isEmpty());
    stack_->setCurrentIndex(selected.isEmpty() ? 0 : tree_->indexOfTopLevelItem(selected.front()) + 1);
}

void OXATabProgram::show_new_program_wizard() {
    versions_.read_all(board.scripts);
    QStringList identifiers;
    for (int row = 0; row < tree_->topLevelItemCount(); ++row)
        identifiers += place(row)->program.known().info.identifier;
    auto *wizard = new ProgramWizardNew(this, {board, versions_, identifiers});
    wizard->setAttribute(Qt::WA_DeleteOnClose);
    connect(wizard, &QDialog::finished, this, [this, wizard] {
        if (const auto program = wizard->uploaded_program()) {
            add_program(*program)->program.read(WatchedProgram::STATUS);
            tree_->setCurrentItem(tree_->topLevelItem(tree_->topLevelItemCount() - 1));
        }
    });
    wizard->open();
}

void OXATabProgram::purge_selected_program() {
    const QPointer<ProgramPlace> place = selected_place();
    if (!place)
        return;
    const KnownProgram program = place->program.known();
    const QString name = program.name();
    ask(this, "Delete Program",
        QString("Deleting program [%1] is irreversible. All files of this program will be deleted.").arg(name),
        [=, this] {
            if (!place)
                return;
            deleting_ = true;
            update_ui_state();
            run_job(
                this, [program = program.program] { purge(program); },
                [=, this] {
                    QTreeWidgetItem *row = tree_->topLevelItem(stack_->indexOf(place) - 1);
                    const bool is_selected = row->isSelected(); // the user may have selected another program
                    delete row;
                    delete place;
                    if (is_selected)
                        tree_->setCurrentItem(tree_->topLevelItem(0));
                    deleting_ = false;
                    update_ui_state();
                },
                [this, tell = tell_failure("Delete Program Error", QString("Could not delete program [%1]").arg(name))](
                    const Failure &failure) {
                    deleting_ = false;
                    const ProgramPlace *selected = selected_place();
                    // The program may be damaged.
                    refresh_program_tree(selected ? selected->program.known().info.identifier : "");
                    tell(failure);
                });
        });
}

} // namespace oxa
