#include "oxa/programs/wizard/summary_page.h"

#include "oxa/programs/wizard/arguments_page.h"
#include "oxa/programs/wizard/files_page.h"
#include "oxa/programs/wizard/language_page.h"
#include "oxa/programs/wizard/schedule_page.h"
#include "oxa/programs/wizard/stdio_page.h"

namespace oxa {

namespace {

QString section(const QString &title, const QStringList &lines, const QString &if_empty) {
    QString text = "<b>" + title + "</b>" + (lines.isEmpty() ? if_empty : "") + "<br/>";
    for (const QString &line : lines)
        text += line.toHtmlEscaped() + "<br/>";
    return text + "<br/>";
}

} // namespace

ProgramPageSummary::ProgramPageSummary(const QString &title_prefix) : summary_(new QTextBrowser) {
    setTitle(title_prefix + "Summary");
    PageForm(this).add("Summary:", "label", summary_, "text_summary");
}

void ProgramPageSummary::initializePage() {
    set_formatted_sub_title("The complete configuration of the {language} program [{name}].");
    const ProgramWizard &wizard = program_wizard();
    const Language *language = wizard.language();
    if (!language)
        return;

    QString text =
        section("General Information",
                {"Name: " + get_field("name").toString(), "Identifier: " + get_field("identifier").toString(),
                 QString("Language: ") + language->display_name, "Description: " + get_field("description").toString()},
                "");
    if (const auto *files = wizard.visited<ProgramPageFiles>(ProgramWizard::PAGE_FILES))
        text += section("Files", files->get_items(), " (none)");
    if (const auto *page = wizard.visited<ProgramPageLanguage>(ProgramWizard::page_of(*language)))
        text += QString("<b>%1 Configuration</b><br/>%2<br/>").arg(language->display_name, page->html_summary());
    if (const auto *arguments = wizard.visited<ProgramPageArguments>(ProgramWizard::PAGE_ARGUMENTS))
        text += section("Arguments", arguments->get_arguments(), " (none)") +
                section("Environment", arguments->get_environment(), " (empty)");
    if (const auto *stdio = wizard.visited<ProgramPageStdio>(ProgramWizard::PAGE_STDIO)) {
        const QStringList streams = stdio->summary();
        text += section(
            "Stdio Redirection",
            {"Standard Input: " + streams[0], "Standard Output: " + streams[1], "Standard Error: " + streams[2]}, "");
    }
    if (const auto *schedule = wizard.visited<ProgramPageSchedule>(ProgramWizard::PAGE_SCHEDULE))
        text += "<b>Schedule</b><br/>" + schedule->html_summary();
    summary_->setHtml(text);
}

} // namespace oxa
