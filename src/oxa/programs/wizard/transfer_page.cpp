#include "oxa/programs/wizard/transfer_page.h"

#include <QRegularExpression>

#include "oxa/programs/program_texts.h"
#include "widgets/field_check.h"
#include "widgets/readable_color.h"
#include "widgets/utilities.h"

namespace oxa {

namespace {

QString describe(const FileFacts &facts) {
    return get_file_display_size(facts.size) + ", last modified on " +
           timestamp_to_date_at_time(facts.modification_time);
}

QString file_name_of(const QString &target) {
    return target.section('/', -1);
}

} // namespace

bool is_file_name(const QString &name, bool on_windows) {
    static const QRegularExpression SPECIAL(R"([\\/:?*"<>|])");
    return !name.isEmpty() && name != "." && name != ".." && !name.contains('/') &&
           !(on_windows && name.contains(SPECIAL));
}

TransferTask::TransferTask(ProgramPageTransfer *page, const TransferDirection &direction)
    : direction_(direction),
      page_(page),
      while_open_(page),
      in_page_(in_gui_thread(page, [](const std::function<void()> &f) { f(); })) {}

void TransferTask::log(const QString &text, Style style) const {
    in_page_([=, page = page_] { page->log(text, style); });
}

void TransferTask::next_step(const QString &text, bool is_logged, int increase) const {
    in_page_([=, page = page_] { page->next_step(text, is_logged, increase); });
}

void TransferTask::copy(const std::vector<Transfer> &files, FileCopier &copier) const {
    using Decision = ProgramPageTransfer::Decision;
    const QString verb = direction_.verb;
    std::optional<Decision::Kind> remembered;

    const auto decide = [&](const Transfer &file, const FileFacts &facts) -> Decision {
        if (remembered && remembered != Decision::rename)
            return {*remembered};
        const QString existing = [&] {
            try {
                return describe(copier.existing(file));
            } catch (const std::exception &error) {
                return "<b>Error</b>: " + QString(direction_.no_facts).arg(QString(error.what()).toHtmlEscaped());
            }
        }();
        const bool rename = remembered.has_value();
        const Decision decision =
            ask_user<Decision>(while_open_, [=, page = page_](const ProgramPageTransfer::PendingDecision &pending) {
                page->show_conflict(file, existing, describe(facts), rename, pending);
            });
        remembered = decision.is_remembered ? std::optional(decision.kind) : std::nullopt;
        return decision;
    };

    for (Transfer file : files) {
        next_step(verb + "ing " + file.source + "...");
        const FileFacts facts = copier.begin(file);
        const auto progress = [&](qint64 done) {
            in_page_([done, facts, page = page_] { page->show_progress(done, facts.size); });
        };
        Decision decision{Decision::none};
        while (decision.kind != Decision::skip && !copier.copy(file, decision.kind == Decision::replace, progress)) {
            log("...target file " + copier.full_target(file) + " already exists");
            decision = decide(file, facts);
            if (decision.kind == Decision::replace) {
                log("...replacing " + file.target);
            } else if (decision.kind == Decision::rename) {
                file.target.replace(file.target.lastIndexOf('/') + 1, file.target.size(), decision.new_name);
                log("..." + verb.toLower() + "ing as " + file.target);
            }
        }
        log(decision.kind == Decision::skip ? "...skipped" : "...done");
    }
}

void TransferTask::finish(const QString &text) const {
    ask_user<bool>(while_open_, [=, page = page_](const std::shared_ptr<std::promise<bool>> &done) {
        page->finish(text);
        done->set_value(true);
    });
}

ProgramPageTransfer::ProgramPageTransfer(const TransferDirection &direction, const QString &title_prefix)
    : direction_(direction),
      form_(this),
      total_(new QProgressBar),
      file_(new QProgressBar),
      log_(make_output_log()),
      start_(new QPushButton(QString("Start ") + direction.verb)) {
    setTitle(title_prefix + direction.verb);
    total_->setValue(0);
    file_->setRange(0, 1000);

    form_.add("Progress:", "label", total_, "progress_total");
    step_ = static_cast<QLabel *>(form_.add_help("Waiting for start...", "label_current_step").front());
    step_->setTextFormat(Qt::PlainText);
    form_.add_field(file_, "progress_file");
    form_.add("Log:", "label_4", log_, "edit_log");
    add_conflict_rows();
    form_.add_line("line2");
    form_.add_field(start_, "button_start_" + QString(direction.verb).toLower());
    file_->hide();
    show_all(conflict_widgets_, false);
    connect(start_, &QPushButton::clicked, this, [this] {
        log_->setFocus(); // otherwise "Cancel" would get the focus, and the next key press would end the transfer
        start_->setEnabled(false);
        start();
    });
}

void ProgramPageTransfer::add_conflict_rows() {
    const auto add = [this](const Widgets &row) {
        conflict_widgets_.insert(conflict_widgets_.end(), row.begin(), row.end());
        return row;
    };
    const auto add_button = [this](const QString &text, Decision::Kind kind) {
        auto *button = new QPushButton(text);
        button->setObjectName("button_" + text.toLower());
        connect(button, &QPushButton::clicked, this, [this, kind] { decide(kind); });
        return button;
    };

    add(form_.add_line("line1"));
    help_ = new QLabel;
    help_->setTextFormat(Qt::PlainText);
    help_->setWordWrap(true);
    static_cast<QLabel *>(add(form_.add("", "label_replace_icon", help_, "label_replace_help")).front())
        ->setPixmap(load_pixmap("warning-icon-44.png"));
    add(form_.add("Existing File:", "label_existing_file", existing_ = new QLabel, "label_existing_stats"));
    add(form_.add("New File:", "label_new_file", added_ = new QLabel, "label_new_stats"));
    add(form_.add_field(rename_new_file_ = new QCheckBox("Rename New File"), "check_rename_new_file"));

    new_name_ = new QLineEdit;
    new_name_->setObjectName("edit_new_name");
    auto *reset = new QPushButton("Reset");
    reset->setObjectName("button_reset_new_name");
    rename_widgets_ = form_.add("New Name:", "label_new_name", side_by_side({new_name_, reset}), "");
    auto *label = static_cast<QLabel *>(rename_widgets_.front());
    label->setBuddy(new_name_);
    (new FieldCheck(label, [this] { return !new_name_->text().isEmpty(); }))->watch(new_name_);
    const auto add_name_help = [this](const QString &text, const QString &name, bool shown) {
        QWidget *help = form_.add_help(text, name).front();
        help->hide();
        if (shown)
            rename_widgets_.push_back(help);
    };
    const QString help = "A valid new file name cannot be equal to the existing file name, cannot be empty";
    const bool on_windows = direction_.is_download && ON_WINDOWS;
    add_name_help(help + ", cannot be one dot [.], cannot be two dots [..] and cannot contain a forward slash [/].",
                  direction_.is_download ? "label_new_name_help_posix" : "label_new_name_help", !on_windows);
    if (direction_.is_download)
        add_name_help(help + " and cannot contain any special charachter [\\/:?*\"<>|].", "label_new_name_help_windows",
                      on_windows);
    add(rename_widgets_);

    add(form_.add_field(remember_ = new QCheckBox("Remember Decision"), "check_remember_decision"));
    replace_ = add_button("Replace", Decision::replace);
    rename_ = add_button("Rename", Decision::rename);
    add(form_.add_field(side_by_side({replace_, rename_, add_button("Skip", Decision::skip)}), ""));

    connect(rename_new_file_, &QCheckBox::toggled, this, &ProgramPageTransfer::update_conflict);
    connect(new_name_, &QLineEdit::textChanged, this, &ProgramPageTransfer::check_new_name);
    connect(reset, &QPushButton::clicked, this, [this] { new_name_->setText(existing_name_); });
}

ProgramPageTransfer::~ProgramPageTransfer() {
    cancel();
}

void ProgramPageTransfer::initializePage() {
    connect(wizard(), &QDialog::rejected, this, &ProgramPageTransfer::cancel, Qt::UniqueConnection);
}

void ProgramPageTransfer::run(int steps, std::function<void(const TransferTask &)> work) {
    total_->setRange(0, steps);
    job_ = run_job(
        this, [task = TransferTask(this, direction_), work = std::move(work)] { work(task); }, {},
        [this](const Failure &failure) {
            file_->hide();
            log("...error: " + failure.text(), TransferTask::bold);
        });
}

void ProgramPageTransfer::cancel() {
    if (!successful_)
        job_.request_stop();
}

void ProgramPageTransfer::log(const QString &text, TransferTask::Style style) {
    append_log(log_, text, style);
}

void ProgramPageTransfer::next_step(const QString &text, bool is_logged, int increase) {
    total_->setValue(total_->value() + increase);
    step_->setText(text);
    if (is_logged)
        log(text);
}

void ProgramPageTransfer::show_progress(qint64 done, qint64 size) {
    file_->setValue(size > 0 ? int(done * 1000 / size) : 1000);
    file_->setFormat(get_file_display_size(done) + " of " + get_file_display_size(size));
    file_->show();
}

void ProgramPageTransfer::show_conflict(const Transfer &file, const QString &existing, const QString &added,
                                        bool rename, const PendingDecision &pending) {
    pending_ = pending;
    existing_name_ = file_name_of(file.target);
    help_->setText(QString("A file named '%1' already exists %2. Should the existing file be replaced with the new "
                           "file (Replace), or should the new file be %3ed with a different name (Rename), or should "
                           "this file be skipped completely (Skip)?")
                       .arg(file.target, direction_.place, QString(direction_.verb).toLower()));
    existing_->setText(existing);
    added_->setText(added);
    rename_new_file_->setChecked(rename);
    new_name_->setText(existing_name_);
    check_new_name();
    file_->hide();
    show_all(conflict_widgets_, true);
    update_conflict();
}

void ProgramPageTransfer::update_conflict() {
    const bool rename = rename_new_file_->isChecked();
    show_all(rename_widgets_, rename);
    rename_->setVisible(rename);
    replace_->setVisible(!rename);
}

void ProgramPageTransfer::check_new_name() {
    const QString name = new_name_->text();
    const bool valid = is_file_name(name, direction_.is_download && ON_WINDOWS) && name != existing_name_;
    set_text_color(new_name_, valid || name.isEmpty() ? "" : "red");
    rename_->setEnabled(valid);
}

void ProgramPageTransfer::decide(Decision::Kind kind) {
    if (const PendingDecision pending = std::exchange(pending_, {})) {
        log_->setFocus();
        show_all(conflict_widgets_, false);
        pending->set_value({kind, new_name_->text(), remember_->isChecked()});
    }
}

void ProgramPageTransfer::finish(const QString &text) {
    file_->hide();
    next_step(text, true, 0);
    total_->setValue(total_->maximum());
    wizard()->setOption(QWizard::NoCancelButton);
    successful_ = true;
    emit completeChanged();
}

} // namespace oxa
