#include "oxa/programs/wizard/schedule_page.h"

#include <QRegularExpression>

#include "oxa/programs/program_texts.h"

namespace oxa {

constexpr int ONCE = -1; // not a start mode of the board

ProgramPageSchedule::ProgramPageSchedule(const QString &title_prefix)
    : form_(this),
      start_mode_(new QComboBox),
      interval_(new QSpinBox),
      fields_(new QLineEdit("* * * * *")),
      continue_after_error_(new QCheckBox("Continue After Error")) {
    setTitle(title_prefix + "Schedule");
    add_choices(start_mode_, start_modes(), QuorbOXA::PROGRAM_START_MODE_ALWAYS);
    interval_->setRange(1, 2147483647);
    interval_->setValue(60);
    interval_->setSuffix(" seconds");
    form_.add("Mode:", "label_4", start_mode_, "combo_start_mode");
    interval_widgets_ = form_.add("Inverval:", "label_start_interval", interval_, "spin_start_interval");
    fields_widgets_ = form_.add("Fields:", "label_start_fields", fields_, "edit_start_fields");

    const auto add_help = [this](int mode, const QString &name, const QString &text) {
        helps_.emplace_back(mode,
                            static_cast<QLabel *>(form_.add_help(text, "label_start_mode_" + name + "_help").front()));
    };
    add_help(QuorbOXA::PROGRAM_START_MODE_NEVER, "never", "The program will never be started automatically.");
    add_help(QuorbOXA::PROGRAM_START_MODE_ALWAYS, "always",
             "The program will be started automatically every time it is not running already.");
    add_help(QuorbOXA::PROGRAM_START_MODE_INTERVAL, "interval", "");
    add_help(QuorbOXA::PROGRAM_START_MODE_CRON, "cron",
             "The program will be started automatically if it is not running already and the current date and time on "
             "the OXA "
             "Quorb matches the specified cron fields.");
    add_help(ONCE, "once", "The program will be started once directly after its upload finished.");

    continue_widgets_ = form_.add_line("line");
    continue_widgets_.push_back(form_.add_field(continue_after_error_, "check_continue_after_error").front());
    continue_widgets_.push_back(form_
                                    .add_help("If enabled then the scheduler ignores errors and continues to start the "
                                              "program automatically regardless "
                                              "of the result from the last program run. Otherwise the scheduler only "
                                              "starts the program automatically "
                                              "again if the last program run exited normally.",
                                              "label_continue_after_error_help")
                                    .front());

    form_.add_spacer();

    fields_check_ = new FieldCheck(static_cast<QLabel *>(fields_widgets_.front()), [this] {
        static const QRegularExpression FIELDS(R"(\A *(@\S+|\S+ +\S+ +\S+ +\S+ +\S+) *\z)");
        return start_mode_->currentData() != QuorbOXA::PROGRAM_START_MODE_CRON ||
               FIELDS.match(fields_->text()).hasMatch();
    });
    fields_check_->watch(fields_);
    fields_check_->watch(start_mode_);
    connect(fields_check_, &FieldCheck::flipped, this, &ProgramPage::completeChanged);
    connect(start_mode_, qOverload<int>(&QComboBox::currentIndexChanged), this, &ProgramPageSchedule::update_ui_state);
    connect(interval_, qOverload<int>(&QSpinBox::valueChanged), this, &ProgramPageSchedule::update_ui_state);
}

void ProgramPageSchedule::initializePage() {
    set_formatted_sub_title("Specify when the {language} program [{name}] should be executed.");
    if (!edited() && start_mode_->findData(ONCE) < 0) {
        start_mode_->insertSeparator(start_mode_->count());
        start_mode_->addItem("Once After Upload", ONCE);
    }
    const Schedule schedule = edited() ? edited()->info.schedule
                                       : Schedule{.start_mode = QuorbOXA::PROGRAM_START_MODE_ALWAYS, .interval = 60};
    set_current_combo_index_from_data(start_mode_, schedule.start_mode);
    continue_after_error_->setChecked(schedule.continue_after_error);
    if (schedule.interval > 0)
        interval_->setValue(int(std::min(schedule.interval, uint32_t(interval_->maximum()))));
    fields_->setText(schedule.start_mode == QuorbOXA::PROGRAM_START_MODE_CRON ? schedule.fields : "* * * * *");
    update_ui_state();
}

void ProgramPageSchedule::update_ui_state() {
    const int mode = start_mode_->currentData().toInt();
    show_all(interval_widgets_, mode == QuorbOXA::PROGRAM_START_MODE_INTERVAL);
    show_all(fields_widgets_, mode == QuorbOXA::PROGRAM_START_MODE_CRON);
    show_all(continue_widgets_, mode != QuorbOXA::PROGRAM_START_MODE_NEVER && mode != ONCE);
    for (const auto &[help_mode, help] : helps_) {
        help->setVisible(help_mode == mode);
        if (help_mode == QuorbOXA::PROGRAM_START_MODE_INTERVAL)
            help->setText(
                QString("The program will be started automatically every %1 seconds, if it is not running already.")
                    .arg(interval_->value()));
    }
}

bool ProgramPageSchedule::starts_once() const {
    return start_mode_->currentData() == ONCE;
}

Schedule ProgramPageSchedule::schedule() const {
    const int mode = starts_once() ? int(QuorbOXA::PROGRAM_START_MODE_NEVER) : start_mode_->currentData().toInt();
    return {mode, continue_after_error_->isChecked(), uint32_t(interval_->value()),
            mode == QuorbOXA::PROGRAM_START_MODE_CRON ? fields_->text() : QString()};
}

QString ProgramPageSchedule::html_summary() const {
    const Schedule schedule = this->schedule();
    QString summary = "Mode: " + start_mode_->currentText() + "<br/>";
    if (schedule.start_mode != QuorbOXA::PROGRAM_START_MODE_NEVER)
        summary += QString("Continue After Error: %1<br/>").arg(schedule.continue_after_error ? "Enabled" : "Disabled");
    if (schedule.start_mode == QuorbOXA::PROGRAM_START_MODE_INTERVAL)
        summary += QString("Interval: %1 seconds<br/>").arg(schedule.interval);
    if (schedule.start_mode == QuorbOXA::PROGRAM_START_MODE_CRON)
        summary += "Fields: " + schedule.fields.toHtmlEscaped() + "<br/>";
    return summary;
}

std::vector<ProgramChange> ProgramPageSchedule::changes() const {
    return {{"schedule", [schedule = schedule()](const Program &program) { program.set_schedule(schedule); }},
            {"custom options", [](const Program &program) { program.set_option("started_once_after_upload", false); }}};
}

} // namespace oxa
