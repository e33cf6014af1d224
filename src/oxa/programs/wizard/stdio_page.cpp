#include "oxa/programs/wizard/stdio_page.h"

#include <QGroupBox>
#include <QVBoxLayout>

#include "oxa/programs/program_texts.h"

namespace oxa {

ProgramPageStdio::ProgramPageStdio(const QString &title_prefix) : layout_(new QVBoxLayout(this)) {
    setTitle(title_prefix + "Stdio Redirection");
    input_ = add_stream("Standard Input", "stdin", {"Source:", "label"}, input_redirections(),
                        {{"dev_null", "No input data will be available."},
                         {"pipe", "Input data can be read from a pipe (behaves similar to a terminal)."},
                         {"file", "Input data can be read from the specified file."}});
    output_ =
        add_stream("Standard Output", "stdout", {"Target:", "label_2"}, output_redirections(),
                   {{"dev_null", "Output data is discarded."},
                    {"file", "Output data is written to the specified file."},
                    {"individual_log",
                     "Output data is written to an individual log file (<timestamp>_stdout.log) per program run."},
                    {"continuous_log", "Output data is written to a continuous log file (continuous_stdout.log)."}});
    errors_ = add_stream("Standard Error", "stderr", {"Target:", "label_3"}, error_redirections(),
                         {{"dev_null", "Error data is discarded."},
                          {"file", "Error data is written to the specified file."},
                          {"individual_log",
                           "Error data is written to an individual log file (<timestamp>_stderr.log) per program run."},
                          {"continuous_log", "Error data is written to a continuous log file (continuous_stderr.log)."},
                          {"stdout", "Error data is written to the same target as selected for stdout."}});
    layout_->addStretch();
}

// label has a text and an object name, helps has an object name and a text for each choice.
ProgramPageStdio::Stream ProgramPageStdio::add_stream(const QString &title, const QString &name,
                                                      const std::pair<QString, QString> &label,
                                                      const std::vector<BoardChoice> &choices,
                                                      const std::vector<std::pair<QString, QString>> &helps) {
    auto *group = new QGroupBox(title);
    layout_->addWidget(group);
    PageForm form(group);
    Stream stream;
    stream.redirection = new QComboBox;
    add_choices(stream.redirection, choices, choices.back().value);
    form.add(label.first, label.second, stream.redirection, "combo_" + name + "_redirection");
    if (name == "stdin")
        stream.file_widgets =
            form.add("File:", "label_stdin_file", stream.file_choice = make_path_combo(), "combo_stdin_file");
    else
        stream.file_widgets =
            form.add("File:", "label_" + name + "_file", stream.file_name = new QLineEdit, "edit_" + name + "_file");
    for (size_t i = 0; i < choices.size(); ++i) {
        auto *help = static_cast<QLabel *>(form.add_help("", "label_" + name + '_' + helps[i].first + "_help").front());
        help->setTextFormat(Qt::PlainText);
        help->setText(helps[i].second);
        stream.helps.emplace_back(choices[i].value, help);
    }
    stream.check = new FieldCheck(static_cast<QLabel *>(stream.file_widgets.front()), [stream] {
        return stream.get().kind != QuorbOXA::PROGRAM_STDIO_REDIRECTION_FILE || !stream.file().isEmpty();
    });
    stream.file_choice ? stream.check->watch(stream.file_choice) : stream.check->watch(stream.file_name);
    stream.check->watch(stream.redirection);
    connect(stream.check, &FieldCheck::flipped, this, &ProgramPage::completeChanged);
    connect(stream.redirection, qOverload<int>(&QComboBox::currentIndexChanged), this,
            [stream] { stream.update_ui_state(); });
    return stream;
}

Redirection ProgramPageStdio::Stream::get() const {
    const int kind = redirection->currentData().toInt();
    return {kind, kind == QuorbOXA::PROGRAM_STDIO_REDIRECTION_FILE ? file() : QString()};
}

void ProgramPageStdio::Stream::set(const Redirection &value) const {
    set_current_combo_index_from_data(redirection, value.kind);
    if (file_choice)
        set_current_text(file_choice, value.file_name);
    else
        file_name->setText(value.file_name);
    update_ui_state();
}

void ProgramPageStdio::Stream::update_ui_state() const {
    const int kind = redirection->currentData().toInt();
    show_all(file_widgets, kind == QuorbOXA::PROGRAM_STDIO_REDIRECTION_FILE);
    for (const auto &[value, help] : helps)
        help->setVisible(value == kind);
}

void ProgramPageStdio::initializePage() {
    set_formatted_sub_title(
        "Specify how standard input, output and error of the {language} program [{name}] should be redirected.");
    input_.file_choice->clear();
    input_.file_choice->addItems(program_wizard().available_files());
    input_.set({QuorbOXA::PROGRAM_STDIO_REDIRECTION_PIPE});
    output_.set({QuorbOXA::PROGRAM_STDIO_REDIRECTION_CONTINUOUS_LOG});
    errors_.set({QuorbOXA::PROGRAM_STDIO_REDIRECTION_STDOUT});
    if (edited()) {
        input_.set(edited()->info.input);
        output_.set(edited()->info.output);
        errors_.set(edited()->info.errors);
    }
}

bool ProgramPageStdio::isComplete() const {
    return input_.check->is_complete() && output_.check->is_complete() && errors_.check->is_complete();
}

ProgramPageStdio::Redirections ProgramPageStdio::redirections() const {
    return {input_.get(), output_.get(), errors_.get()};
}

QStringList ProgramPageStdio::summary() const {
    QStringList texts;
    for (const Stream &stream : {input_, output_, errors_})
        texts += stream.get().file_name.isEmpty() ? stream.redirection->currentText() : stream.get().file_name;
    return texts;
}

std::vector<ProgramChange> ProgramPageStdio::changes() const {
    return {{"stdio redirection", [all = redirections()](const Program &program) {
                 program.set_redirections(all.input, all.output, all.errors);
             }}};
}

} // namespace oxa
