#include "oxa/programs/wizard/general_page.h"

#include <QRegularExpressionValidator>

#include "oxa/programs/program_texts.h"
#include "plugin_system/messages.h"
#include "widgets/field_check.h"
#include "widgets/readable_color.h"

namespace oxa {

QString make_identifier(const QString &name, const QStringList &taken) {
    QString base;
    for (const uint character : name.toUcs4()) {
        const bool allowed = character < 128 && (isalnum(int(character)) || strchr("._-", int(character)));
        base += allowed ? QChar(character) : QChar('_');
    }
    while (base.startsWith('-') || base.startsWith('.'))
        base.remove(0, 1);
    QString candidate = base.leftJustified(3, '_');
    for (int number = 1; taken.contains(candidate) && number <= 9999; ++number)
        candidate = (base + QString::number(number)).leftJustified(3, '_');
    return candidate;
}

ProgramPageGeneral::ProgramPageGeneral(const QString &title_prefix)
    : form_(this),
      name_(new QLineEdit),
      auto_generate_(new QCheckBox("Auto-Generate Unique Identifier")),
      identifier_(new QLineEdit),
      language_(new QComboBox),
      description_(new QPlainTextEdit) {
    setTitle(title_prefix + "General Information");
    name_->setMaxLength(LONGEST_PROGRAM_NAME);
    identifier_->setMaxLength(LONGEST_PROGRAM_NAME);
    identifier_->setValidator(new QRegularExpressionValidator(program_identifier_pattern(), identifier_));
    auto_generate_->setChecked(true);
    language_->addItem("Select...");
    language_->insertSeparator(1);
    for (const Language &language : all_languages())
        language_->addItem(language.api_name == QString("javascript") ? "JavaScript (Browser/Node.js)"
                                                                      : language.display_name);

    const auto require = [this](const Widgets &row, QLineEdit *edit) {
        auto *check = new FieldCheck(static_cast<QLabel *>(row.front()),
                                     [edit] { return !edit->text().isEmpty() && edit->hasAcceptableInput(); });
        check->watch(edit);
        connect(check, &FieldCheck::flipped, this, &ProgramPage::completeChanged);
    };
    require(form_.add("Name:", "label_name", name_, "edit_name"), name_);
    form_.add_help("This is the display name that will be used to refer to the program.", "label_6");
    form_.add_field(auto_generate_, "check_auto_generate");
    identifier_widgets_ = form_.add("Identifier:", "label_identifier", identifier_, "edit_identifier");
    require(identifier_widgets_, identifier_);
    identifier_widgets_.push_back(
        form_
            .add_help(
                "The identifier is used to uniquely identify a program. Therefore, the same identifier cannot be used "
                "for more than one program at the same time. If the specified identifier is already in use, it will be "
                "shown in red. Because the identifier will also be used as directory name it can only contain letters "
                "[a-zA-Z], numbers [0-9], underscores [_], dots [.] and hyphens [-]. But it cannot begin with a dot or "
                "a "
                "hyphen and has to be at least three characters long.",
                "label_identifier_help")
            .front());
    language_widgets_ = form_.add("Language:", "label_language", language_, "combo_language");
    language_label_ = static_cast<QLabel *>(language_widgets_.front());
    language_widgets_.push_back(
        form_.add_help("The programming language affects how the program will be executed.", "label_language_help")
            .front());
    octave_warning_ =
        form_
            .add_help(
                "Unfortunately, this image version comes with an Octave version that does not have fully working Java "
                "support. Therefore, the Java based Quenlo Octave bindings do not support callbacks with this image "
                "version. If your Octave program does not use callbacks then you can ignore this warning.",
                "label_octave")
            .front();
    set_text_color(octave_warning_, "red");
    form_.add("Description:", "label_description", description_, "text_description");

    registerField("name", name_);
    registerField("identifier", identifier_);
    registerField("language", language_);
    registerField("description", description_, "plainText");

    connect(name_, &QLineEdit::textChanged, this, &ProgramPageGeneral::auto_generate_identifier);
    connect(identifier_, &QLineEdit::textChanged, this, &ProgramPageGeneral::check_identifier);
    connect(auto_generate_, &QCheckBox::toggled, this, &ProgramPageGeneral::update_ui_state);
    connect(language_, qOverload<int>(&QComboBox::currentIndexChanged), this, [this] {
        update_ui_state();
        emit completeChanged();
    });
}

void ProgramPageGeneral::initializePage() {
    name_->setText("unnamed");
    language_->setCurrentIndex(0);
    if (edited()) {
        setSubTitle("Specify name and description for the program.");
        name_->setText(edited()->name());
        identifier_->setText(edited()->info.identifier);
        description_->setPlainText(edited()->info.options.text("description"));
        if (const Language *language = language_of(edited()->info.options))
            language_->setCurrentIndex(language->id);
    } else {
        setSubTitle("Specify name, identifier, programming language and description for the program.");
    }
    update_ui_state();
}

void ProgramPageGeneral::update_ui_state() {
    auto_generate_identifier();
    show_all(identifier_widgets_, !auto_generate_->isChecked());
    for (const Widgets &widgets : {Widgets{auto_generate_, identifier_}, language_widgets_}) {
        for (QWidget *widget : widgets)
            widget->setEnabled(!edited());
    }
    set_text_color(language_label_, language_->currentIndex() == 0 ? "red" : "");
    const auto image = program_wizard().context.board.image_version.number;
    const Language *language = find_language(language_->currentIndex());
    octave_warning_->setVisible(image >= std::pair(1, 4) && image <= std::pair(1, 6) && language &&
                                language->api_name == QString("octave"));
}

void ProgramPageGeneral::auto_generate_identifier() {
    if (!wizard() || edited() || !auto_generate_->isChecked())
        return;
    identifier_->setText(make_identifier(name_->text(), program_wizard().context.identifiers));
    if (!identifier_is_unique_)
        show_error("New Program Error",
                   QString("Could not auto-generate unique identifier from program name [%1] because all "
                           "tested ones are already in use.")
                       .arg(name_->text()),
                   window());
}

void ProgramPageGeneral::check_identifier() {
    if (!wizard())
        return;
    const bool unique = !program_wizard().context.identifiers.contains(identifier_->text());
    set_text_color(identifier_, unique ? "" : "red");
    if (unique != std::exchange(identifier_is_unique_, unique))
        emit completeChanged();
}

bool ProgramPageGeneral::isComplete() const {
    return !name_->text().isEmpty() && identifier_->hasAcceptableInput() && identifier_is_unique_ &&
           language_->currentIndex() > 0;
}

std::vector<ProgramChange> ProgramPageGeneral::changes() const {
    const auto set = [](const QString &name, const QString &text) {
        return ProgramChange{name, [=](const Program &program) { program.set_option(name, text); }};
    };
    return {set("name", name_->text()), set("description", description_->toPlainText())};
}

} // namespace oxa
