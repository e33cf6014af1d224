#pragma once

#include <QWizard>

#include "oxa/oxa_tab.h"
#include "oxa/programs/executable_versions.h"
#include "oxa/programs/program_texts.h"

namespace oxa {

// A program on the board, with its information as last read.
struct KnownProgram {
    Program program;
    ProgramInfo info;

    QString name() const { return program_name(info.options); }
};

struct ProgramWizardContext {
    const BoardContext &board;
    ExecutableVersions &versions;
    QStringList identifiers = {}; // of all existing programs
};

// One of the changes that an edit wizard makes.
struct ProgramChange {
    QString what;                               // as in "Could not update command of program [x]"
    std::function<void(const Program &)> write; // called in a job
};

// Base class for wizards that create or change a program. Provides the pages with everything that they need.
class ProgramWizard : public QWizard {
    Q_OBJECT

public:
    enum PageId {
        PAGE_GENERAL = 1001,
        PAGE_FILES,
        PAGE_LANGUAGE, // for the language with id 2; the others follow in the order of their ids
        PAGE_ARGUMENTS = 1015,
        PAGE_STDIO,
        PAGE_SCHEDULE,
        PAGE_SUMMARY,
        PAGE_UPLOAD,
        PAGE_DOWNLOAD,
    };
    static int page_of(const Language &language) { return PAGE_LANGUAGE + language.id - 2; }

    // program is nullopt for a new one.
    ProgramWizard(QWidget *parent, const ProgramWizardContext &context,
                  const std::optional<KnownProgram> &program = {});

    const ProgramWizardContext context;
    const std::optional<KnownProgram> program;

    // Like field(). For an existing program, "identifier", "name" and "language" come from program, unless the general
    // page is shown.
    QVariant get_field(const QString &name) const;
    const Language *language() const; // null until one is selected
    // Returns null if the user hasn't visited the page.
    template <class Page> Page *visited(int id) const {
        return hasVisitedPage(id) ? qobject_cast<Page *>(page(id)) : nullptr;
    }

    // Files and directories of the program, relative to its folder "bin".
    virtual QStringList available_files() const { return {}; }
    virtual QStringList available_directories() const { return {}; }

protected:
    bool event(QEvent *event) override;

private:
    void make_room_for_sub_title();
};

class ProgramPage : public QWizardPage {
    Q_OBJECT

public:
    // Returns the user's changes, for wizards that edit a single page. They run in a job, so they must not use widgets.
    virtual std::vector<ProgramChange> changes() const { return {}; }

protected:
    bool event(QEvent *event) override;

    ProgramWizard &program_wizard() const { return *qobject_cast<ProgramWizard *>(wizard()); }
    QVariant get_field(const QString &name) const { return program_wizard().get_field(name); }
    const std::optional<KnownProgram> &edited() const { return program_wizard().program; }
    // Replaces {language} and {name} in text.
    void set_formatted_sub_title(QString text);
};

// Writes the changes in order, and then the time of the edit. Stops at the first failure and shows it in a message box.
// Calls on_done in the GUI thread in either case, unless context has been destroyed by then.
void apply_program_changes(QObject *context, const KnownProgram &program, const std::vector<ProgramChange> &changes,
                           std::function<void()> on_done);

} // namespace oxa
