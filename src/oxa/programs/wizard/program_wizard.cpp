#include "oxa/programs/wizard/program_wizard.h"

#include <QDateTime>
#include <QEvent>
#include <QLabel>
#include <QLayout>
#include <QScreen>

#include "core/job.h"
#include "plugin_system/messages.h"

namespace oxa {

ProgramWizard::ProgramWizard(QWidget *parent, const ProgramWizardContext &context,
                             const std::optional<KnownProgram> &program)
    : QWizard(parent), context(context), program(program) {
    setModal(true);
    resize(700, 700);
    setWizardStyle(QWizard::ModernStyle);
    setSubTitleFormat(Qt::PlainText); // otherwise there is room for only one line
    setOption(QWizard::NoBackButtonOnStartPage);
    setOption(QWizard::DisabledBackButtonOnLastPage); // which transfers files
}

QVariant ProgramWizard::get_field(const QString &name) const {
    if (program && currentId() != PAGE_GENERAL) {
        if (name == "identifier")
            return program->info.identifier;
        if (name == "name")
            return program->name();
        if (name == "language") {
            const Language *language = language_of(program->info.options);
            return language ? language->id : 0;
        }
    }
    return field(name);
}

const Language *ProgramWizard::language() const {
    return find_language(get_field("language").toInt());
}

bool ProgramWizard::event(QEvent *event) {
    const bool is_handled = QWizard::event(event);
    if (event->type() == QEvent::LayoutRequest || event->type() == QEvent::Resize)
        make_room_for_sub_title();
    return is_handled;
}

// QWizard reserves only two lines for it, but it may contain a long program name.
void ProgramWizard::make_room_for_sub_title() {
    const QString text = currentPage() ? currentPage()->subTitle() : "";
    for (QLabel *label : findChildren<QLabel *>()) {
        const int height = label->heightForWidth(label->width());
        if (text.isEmpty() || label->text() != text || height <= label->height())
            continue;
        label->setMinimumHeight(height);
        QWidget *header = label->parentWidget();
        header->setFixedHeight(header->layout()->totalMinimumSize().height());
    }
}

// Enlarges the wizard when the page needs more height. QWizard doesn't do that, and would cut off texts.
bool ProgramPage::event(QEvent *event) {
    if (event->type() == QEvent::LayoutRequest && wizard() && isVisible()) {
        const int missing = layout()->minimumHeightForWidth(width()) - height();
        const int room = wizard()->screen()->availableGeometry().height() - wizard()->frameGeometry().height();
        if (std::min(missing, room) > 0)
            wizard()->resize(wizard()->width(), wizard()->height() + std::min(missing, room));
    }
    return QWizardPage::event(event);
}

void ProgramPage::set_formatted_sub_title(QString text) {
    const Language *language = program_wizard().language();
    text.replace("{language}", language ? language->display_name : "");
    setSubTitle(text.replace("{name}", get_field("name").toString()));
}

void apply_program_changes(QObject *context, const KnownProgram &program, const std::vector<ProgramChange> &changes,
                           std::function<void()> on_done) {
    struct ChangeFailed : std::runtime_error {
        using std::runtime_error::runtime_error;
    };
    std::vector<ProgramChange> steps = changes;
    steps.push_back({"last edit timestamp", [](const Program &program) {
                         program.set_option("last_edit", QDateTime::currentSecsSinceEpoch());
                     }});
    run_job(
        context,
        [program, steps] {
            for (const auto &[what, write] : steps) {
                try {
                    write(program.program);
                } catch (const std::exception &error) {
                    throw ChangeFailed(QString("Could not update %1 of program [%2]:\n\n%3")
                                           .arg(what, program.name(), error.what())
                                           .toStdString());
                }
            }
        },
        on_done,
        [on_done](const Failure &failure) {
            show_error("Edit Program Error", failure.text());
            on_done();
        });
}

} // namespace oxa
