#pragma once

#include <QWizard>

#include "oxa/oxa_tab.h"
#include "oxa/programs/executable_versions.h"
#include "oxa/programs/program_texts.h"

namespace oxa {

// A program of the board, and what was last read of it.
struct KnownProgram {
    Program program;
    ProgramInfo info;

    QString name() const { return program_name(info.options); }
};

struct ProgramWizardContext {
    const BoardContext &board;
    ExecutableVersions &versions;
    QStringList identifiers = {}; // of all programs that there are
};

// Something about a program that an edit wizard changes: "command" in "Could not update command of program [x]".
struct ProgramChange {
    QString what;
    std::function<void(const Program &)> write; // in a job
};

// Creates a program step by step, or changes one. The pages ask it for all that they need.
class ProgramWizard : public QWizard {
    Q_OBJECT

public:
    enum PageId {
        PAGE_GENERAL = 1001,
        PAGE_FILES,
        PAGE_LANGUAGE, // that of the language with the id 2; the others follow in their order
        PAGE_ARGUMENTS = 1015,
        PAGE_STDIO,
        PAGE_SCHEDULE,
        PAGE_SUMMARY,
        PAGE_UPLOAD,
        PAGE_DOWNLOAD,
    };
    static int page_of(const Language &language) { return PAGE_LANGUAGE + language.id - 2; }

    // program: the one to change, nothing for a new one.
    ProgramWizard(QWidget *parent, const ProgramWizardContext &context,
                  const std::optional<KnownProgram> &program = {});

    const ProgramWizardContext context;
    const std::optional<KnownProgram> program;

    // What a page has registered under this name. A program that there is knows its "identifier", "name" and "language"
    // by itself, unless its general page is shown.
    QVariant get_field(const QString &name) const;
    const Language *language() const; // nothing while none is chosen
    // Nothing unless the user has been there.
    template <class Page> Page *visited(int id) const {
        return hasVisitedPage(id) ? qobject_cast<Page *>(page(id)) : nullptr;
    }

    // The user's files, relative to the program's folder "bin".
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
    // Where an edit wizard shows only this page: what the user has changed. It holds no widget.
    virtual std::vector<ProgramChange> changes() const { return {}; }

protected:
    bool event(QEvent *event) override;

    ProgramWizard &program_wizard() const { return *qobject_cast<ProgramWizard *>(wizard()); }
    QVariant get_field(const QString &name) const { return program_wizard().get_field(name); }
    const std::optional<KnownProgram> &edited() const { return program_wizard().program; }
    // "Specify how the {language} program [{name}] should be executed."
    void set_formatted_sub_title(QString text);
};

// Writes the changes in their order, and the time of the edit after them. The first that fails ends it with a message
// box. on_done runs in either case, in the GUI thread, unless context is gone by then.
void apply_program_changes(QObject *context, const KnownProgram &program, const std::vector<ProgramChange> &changes,
                           std::function<void()> on_done);

} // namespace oxa
